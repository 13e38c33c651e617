import { limiteDeClipe, medirVideo } from '../../shell/device/video';
import { fmtDuracao } from '../../shell/format';
import { latest } from '../../shell/net/latest';
import { avisoRapido } from '../../shell/toast';
import { flashCortarAte, flashVideoDuracao } from './cut';
import { openPanel, panel, showStatus } from './panel';
import { limparPendente, openClip } from './sheet';

const MAX_BYTES = 80 * 1024 * 1024;

/** Cutting takes a while, and the recorder may be closed meanwhile. */
const nextFile = latest();
panel.addEventListener('close', () => nextFile());

export const canUse = (file: File) => {
  if (!file.type.startsWith('video/')) avisoRapido('Escolha um clipe (MP4, WebM ou MOV).', 3000);
  else if (file.size > MAX_BYTES) avisoRapido('Clipe muito grande (máx. 80 MB).', 3000);
  else return true;
  return false;
};

/** Measures a video of the device, cuts it if it is too long, and shows it in the sheet. */
export async function prepareFile(file: File) {
  const signal = nextFile();
  limparPendente();
  openPanel('sheet');
  showStatus('Preparando o clipe…');
  const { width, height, ...measure } = await medirVideo(file);
  const duration = measure.duration || (await flashVideoDuracao(file));
  const limit = limiteDeClipe();
  const isTooLong = duration > limit + 0.5;
  const clip = isTooLong && !signal.aborted ? await cutTo(file, limit) : file;
  if (signal.aborted) return;
  if (!clip) {
    panel.close();
    return avisoRapido(`Esse clipe tem ${Math.round(duration)}s. O limite máximo da plataforma é ${fmtDuracao(limit)}.`, 5000);
  }
  const seconds = isTooLong ? limit : duration;
  openClip(clip, {
    aviso: `Vídeo pronto (${fmtDuracao(seconds)})! Pode postar.`,
    duracao: Math.round(seconds) || limit,
    largura: width,
    altura: height,
  });
}

function cutTo(file: File, limit: number) {
  const text = `Cortando para ${fmtDuracao(limit)} (máximo da plataforma)…`;
  showStatus(text);
  return flashCortarAte(file, limit, (seconds) => showStatus(text, { pct: (100 * seconds) / limit }));
}
