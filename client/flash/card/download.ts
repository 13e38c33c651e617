import { saveFile } from '../../shell/device/save';
import { RequestFailure } from '../../shell/request';
import { avisoRapido } from '../../shell/toast';
import type { FlashClip } from '../records';
import { mayDownload } from '.';

const FORBIDDEN = 'O autor não permite baixar este Rivir.';
/** Saves a clip's file on the device, unless its author keeps it. */
export async function baixarMidiaFlash(clip: FlashClip) {
  if (!mayDownload(clip)) return avisoRapido(FORBIDDEN);
  if (!clip.id && !clip.video) return avisoRapido('Este Rivir não tem arquivo para baixar.');
  const address = clip.id ? `/api/flash/${clip.id}/download` : clip.video;
  const name = `vorale-flash-${clip.id || Date.now()}.mp4`;
  try {
    saveFile(await fetchFile(address), name);
    avisoRapido('Baixando o Rivir…');
  } catch (error) {
    if (error instanceof RequestFailure) return avisoRapido(error.message);
    const link = { href: clip.video || address, download: name, target: '_blank', rel: 'noopener' };
    Object.assign(document.createElement('a'), link).click();
    avisoRapido('Abrindo o clipe para você salvar.');
  }
}

/** Throws a `RequestFailure` only where the server refuses it: the author forbids it, or the clip is gone. */
async function fetchFile(address: string) {
  const reply = await fetch(address);
  if (reply.ok) return reply.blob();
  const data = await reply.json().catch(() => null);
  throw reply.status < 500 ? new RequestFailure(data?.error || FORBIDDEN, data, reply.status) : new Error(`Status ${reply.status}`);
}
