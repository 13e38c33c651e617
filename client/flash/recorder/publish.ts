import type { UploadResult } from '../../shell/records';
import { isAbort, isUnauthorized, post, RequestFailure, refusalText, showError, upload } from '../../shell/request';
import { navigateTo } from '../../shell/router';
import { avisoRapido } from '../../shell/toast';
import { button, panel, showStatus } from './panel';
import { limparPendente, pendente, readClip } from './sheet';

/** Uploads the clip and publishes it. After a failure the sheet stays as it is, for another try. */
export async function publishPending() {
  const clip = pendente;
  const publish = button('publish');
  if (!clip || publish.disabled) return;
  publish.disabled = true;
  const closed = new AbortController();
  panel.addEventListener('close', () => closed.abort(), { once: true });
  try {
    clip.videoKey ??= await uploadClip(clip.file, clip.pendenteProduto ? 'vitrine' : 'flash', closed.signal);
    showStatus('Publicando no Rivir…');
    const reply = await post<{ ok?: boolean; id?: number } | null>('/api/flash', { videoKey: clip.videoKey, ...readClip() });
    if (!reply?.ok) throw new RequestFailure('Não foi possível publicar o Rivir.', null);
    avisoRapido('Rivir publicado! Ele já está no feed.', 3000);
    if (clip !== pendente) return; // it was dropped meanwhile, and the recorder may hold the next one
    limparPendente();
    if (!panel.open) return;
    panel.close();
    await navigateTo(`/flash?v=${reply.id}`); // the feed from its start, at the new clip
  } catch (error) {
    if (clip !== pendente) return;
    publish.disabled = false;
    if (isAbort(error)) return;
    showStatus(textOf(error, !!clip.videoKey), { pct: 100, failed: true });
    if (isUnauthorized(error)) showError(error);
  }
}

async function uploadClip(file: File, target: string, signal: AbortSignal) {
  const onProgress = (fraction: number) => {
    const percent = Math.round(100 * fraction);
    if (fraction < 1) showStatus(`Enviando o vídeo… ${percent}%`, { pct: percent });
    else showStatus('Convertendo e otimizando vídeo…');
  };
  onProgress(0);
  const form = new FormData();
  form.append('image', file);
  form.append('target', target);
  const { key } = await upload<UploadResult>('/api/upload', form, { onProgress, signal });
  if (!key) throw new RequestFailure('Não foi possível enviar o vídeo.', null);
  return key;
}

function textOf(error: unknown, isUploaded: boolean) {
  if (isUnauthorized(error)) return isUploaded ? 'Não foi possível publicar o Rivir.' : 'Não foi possível enviar o vídeo.';
  if (isUploaded) return refusalText(error, 'Erro ao publicar. Tente de novo.');
  return refusalText(
    error,
    error instanceof TypeError ? 'Falha de rede ao enviar o vídeo. Tente de novo.' : 'Não foi possível enviar o vídeo.',
  );
}
