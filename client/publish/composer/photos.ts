import { showSignInHint } from '../../shell/account/guest';
import type { UploadResult } from '../../shell/records';
import { isUnauthorized, RequestFailure, refusalText, upload, wasAnswered } from '../../shell/request';
import { avisoRapido } from '../../shell/toast';
import { textField } from '../field';
import { tkEnquadrarFoto } from '../framing';
import { prepararFotoPraca } from '../framing/prepare';
import { atualizarBotaoPublicar, desenharMidiaComposer, limparEnvio, pintarEnvio, rotuloFotos, rotuloMidia } from './attachments';
import { saveDraft } from './draft';
import { aplicarTipo } from './kinds';
import { MAX_FOTOS, pending } from './pending';

const MAX_PHOTO_BYTES = 12 * 1024 * 1024;

/** Attaches photos: the first is framed by hand and its format holds for the others; then they are uploaded one by one. */
export async function enviarFotoComposer(files: File[]) {
  if (!files.length) return;
  if (pending.clip) return avisoRapido('Envie fotos ou um clipe, não os dois.');
  const free = MAX_FOTOS - pending.photos.length - pending.failedPhotos.length;
  if (free <= 0) return avisoRapido('Você já anexou 4 fotos (máximo por publicação).');
  if (files.length > free) avisoRapido(`Só cabem mais ${free} foto${free > 1 ? 's' : ''} nesta publicação.`);
  const chosen = files.slice(0, free);

  await withUploadLock(async () => {
    let proporcao: string | undefined;
    for (const [i, file] of chosen.entries()) {
      if (!file.type.startsWith('image/')) avisoRapido('Envie apenas fotos JPEG, PNG ou WebP.');
      else if (file.size > MAX_PHOTO_BYTES) avisoRapido('Foto muito grande (máx. 12 MB).');
      else {
        rotuloMidia('Preparando…');
        pintarEnvio({ texto: `Preparando foto ${i + 1} de ${chosen.length}…`, pct: (100 * i) / chosen.length });
        const framed = proporcao ? { foto: await prepararFotoPraca(file, proporcao), proporcao } : await tkEnquadrarFoto(file);
        if (!framed) return;
        if (framed === 'unreadable') continue;
        proporcao = framed.proporcao;
        if (!(await uploadPhoto(new File([framed.foto], 'praca.jpg', { type: framed.foto.type }), i, chosen.length))) return;
      }
    }
  });
}

/** Uploads the photos that failed before; true when none is left. */
export async function retryPhotos() {
  const photos = pending.failedPhotos.splice(0);
  await withUploadLock(async () => {
    for (const [i, photo] of photos.entries()) {
      if (await uploadPhoto(photo, i, photos.length)) continue;
      pending.failedPhotos.push(...photos.slice(i + 1));
      return;
    }
  });
  return !pending.failedPhotos.length;
}

export function discardFailedPhotos() {
  pending.failedPhotos = [];
  limparEnvio();
}

export function removePhoto(index: number) {
  pending.photos.splice(index, 1);
  if (!pending.photos.length) aplicarTipo(pending.kind); // resets the caption placeholder
  rotuloMidia(rotuloFotos());
  desenharMidiaComposer();
}

async function withUploadLock(work: () => Promise<void>) {
  pending.midiaEnviando = true;
  atualizarBotaoPublicar();
  try {
    await work();
  } finally {
    pending.midiaEnviando = false;
    atualizarBotaoPublicar();
    rotuloMidia(rotuloFotos());
    limparEnvio();
    const failed = pending.failedPhotos.length;
    if (failed)
      pintarEnvio({ texto: failed > 1 ? `${failed} fotos não foram enviadas` : 'Uma foto não foi enviada', pct: 0, estado: 'erro' });
  }
}

/** Uploads one photo of a batch. False when the person has to sign in first. */
async function uploadPhoto(photo: File, i: number, count: number): Promise<boolean> {
  rotuloMidia('Enviando…');
  const showProgress = (fraction: number) => {
    const sent = fraction === 1;
    pintarEnvio({
      texto: sent ? `Processando foto ${i + 1} de ${count}…` : `Enviando foto ${i + 1} de ${count}…`,
      pct: (100 * (i + fraction)) / count,
      estado: sent ? 'processando' : undefined,
    });
  };
  showProgress(0);
  const form = new FormData();
  form.append('image', photo);
  try {
    const { key, url = null } = await upload<UploadResult>('/api/upload', form, { onProgress: showProgress });
    if (!key) throw new RequestFailure('The reply has no media key', null);
    pending.photos.push({ key, url });
    textField.placeholder = 'Escreva uma legenda (opcional)…';
    desenharMidiaComposer();
    saveDraft();
  } catch (error) {
    const isRefused = wasAnswered(error) && !isUnauthorized(error) && error.status !== 429;
    if (!isRefused) pending.failedPhotos.push(photo); // kept as framed, for another try
    if (isUnauthorized(error)) {
      void showSignInHint('publicar');
      return false;
    }
    avisoRapido(wasAnswered(error) ? refusalText(error, 'Falha no upload da foto.') : 'Erro ao enviar foto. Tente novamente.');
  }
  return true;
}
