import { deviceStorage } from '../../shell/device/storage';

const CHAVE_AJUSTES = 'estudio-ajustes';

/** The studio's settings, kept on the device. */
export const ajustes = {
  /** The short side of the programme, 720 or 1080. */
  qualidade: 720,
  /** The resolution stands on the stage. */
  selo: true,
  tema: 'escuro' as 'claro' | 'escuro' | 'automatico',
  cameraRes: 720,
  /** Empty for the front camera and the default microphone. */
  cameraId: '',
  microfoneId: '',
  /** The own previews are mirrored. */
  espelhar: false,
  ruido: true,
  eco: true,
  /** Of the recorded file, in megabits per second. */
  bitrate: 5,
};

/** Takes over what was stored; unreadable settings change nothing. */
export const lerAjustes = () => Object.assign(ajustes, deviceStorage.getJson<Partial<typeof ajustes>>(CHAVE_AJUSTES));

export const salvarAjustes = () => deviceStorage.setJson(CHAVE_AJUSTES, ajustes);

const systemIsLight = window.matchMedia?.('(prefers-color-scheme: light)');

/** Marks the page as light or dark, as was chosen or as the device is. True for dark. */
export function marcarTema() {
  const isDark = ajustes.tema === 'escuro' || (ajustes.tema !== 'claro' && !systemIsLight?.matches);
  document.body.classList.toggle('tema-claro', !isDark);
  return isDark;
}

/** Calls `listener` when the device turns light or dark. */
export const onSystemTheme = (listener: () => unknown) => systemIsLight?.addEventListener('change', listener);
