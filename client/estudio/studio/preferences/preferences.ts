import { must } from '../../../shell/dom/query';
import { tabs } from '../../../shell/ui/tabs';
import { enumerarDispositivos, trocarDispositivo } from '../devices/own';
import { abrirModal } from '../screens';
import { ajustes, salvarAjustes } from '../settings';
import { atualizarBadge } from '../stage/format';
import { wireAppearance } from './appearance';
import { wireNotes } from './notes';
import { mostrarPrograma, wireProgramme } from './programme';
import './dialog.css';

/** The settings dialog, the page's appearance and the director's notes, as they were left on this device. */
export function wirePreferences() {
  for (const id of ['#abrirConfig', '#abrirConfigArea']) must(id).addEventListener('click', abrirConfiguracoes);
  tabs(must('#modalConfig .tabs'))('geral');
  wireProgramme();
  wireAppearance();
  wireNotes();

  const mirror = () => document.body.classList.toggle('espelhar', ajustes.espelhar);
  mirror();
  atualizarBadge();
  bindBox('#cfgSelo', 'selo', atualizarBadge);
  bindBox('#cfgEspelhar', 'espelhar', mirror);
  bindBox('#cfgRuido', 'ruido', () => trocarDispositivo('audio'));
  bindBox('#cfgEco', 'eco', () => trocarDispositivo('audio'));
  bindList('#cfgCamera', 'cameraId', String, () => trocarDispositivo('video'));
  bindList(
    '#cfgCameraRes',
    'cameraRes',
    (value) => (value === '1080' ? 1080 : 720),
    () => trocarDispositivo('video'),
  );
  bindList('#cfgMicrofone', 'microfoneId', String, () => trocarDispositivo('audio'));
  bindList('#cfgBitrate', 'bitrate', (value) => Number(value) || 5);
}

function abrirConfiguracoes() {
  mostrarPrograma();
  void enumerarDispositivos();
  abrirModal('modalConfig');
}

type Ajustes = typeof ajustes;

/** Ties a tick box to a setting. */
function bindBox(id: string, name: 'selo' | 'espelhar' | 'ruido' | 'eco', changed: () => unknown) {
  const box = must<HTMLInputElement>(id);
  box.checked = ajustes[name];
  box.addEventListener('change', () => {
    ajustes[name] = box.checked;
    salvarAjustes();
    changed();
  });
}

/** Ties a list to a setting. */
function bindList<Name extends 'cameraId' | 'cameraRes' | 'microfoneId' | 'bitrate'>(
  id: string,
  name: Name,
  read: (value: string) => Ajustes[Name],
  changed: () => unknown = () => {},
) {
  const list = must<HTMLSelectElement>(id);
  list.value = String(ajustes[name]);
  list.addEventListener('change', () => {
    ajustes[name] = read(list.value);
    salvarAjustes();
    changed();
  });
}
