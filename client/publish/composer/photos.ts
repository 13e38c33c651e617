import { showSignInHint } from '../../shell/account/guest';
import { enviarArquivoComProgresso } from '../../shell/request';
import { avisoRapido } from '../../shell/toast';
import { text } from '../field';
import { tkEnquadrarFoto } from '../framing';
import { prepararFotoPraca } from '../framing/prepare';
import { atualizarBotaoPublicar, desenharMidiaComposer, limparEnvio, pintarEnvio, rotuloFotos, rotuloMidia } from './attached';
import { aplicarTipo } from './kinds';
import { MAX_FOTOS, pending } from './pending';
import { keepRest } from './rest';

const LARGEST = 12 * 1024 * 1024;

/** Attaches photos: the first is framed by hand and its format holds for the others; then they go up one by one. */
export async function enviarFotoComposer(files: File[]) {
  if (!files.length) return;
  if (pending.clip) return avisoRapido('Envie fotos ou um clipe, não os dois.');
  const free = MAX_FOTOS - pending.photos.length - pending.unsent.length;
  if (free <= 0) return avisoRapido('Você já anexou 4 fotos (máximo por publicação).');
  if (files.length > free) avisoRapido(`Só cabem mais ${free} foto${free > 1 ? 's' : ''} nesta publicação.`);
  const chosen = files.slice(0, free);

  await whileSending(async () => {
    let proporcao: string | undefined;
    for (const [i, file] of chosen.entries()) {
      if (!file.type.startsWith('image/')) avisoRapido('Envie apenas fotos JPEG, PNG ou WebP.');
      else if (file.size > LARGEST) avisoRapido('Foto muito grande (máx. 12 MB).');
      else {
        rotuloMidia('Preparando…');
        pintarEnvio({ texto: `Preparando foto ${i + 1} de ${chosen.length}…`, pct: (100 * i) / chosen.length });
        const framed = proporcao ? { foto: await prepararFotoPraca(file, proporcao), proporcao } : await tkEnquadrarFoto(file);
        if (!framed) return;
        proporcao = framed.proporcao;
        if (!(await sendPhoto(new File([framed.foto], 'praca.jpg', { type: framed.foto.type }), i, chosen.length))) return;
      }
    }
  });
}

/** Sends the photos that did not get through before; true when none is left. */
export async function sendAgain() {
  const photos = pending.unsent.splice(0);
  await whileSending(async () => {
    for (const [i, photo] of photos.entries()) {
      if (await sendPhoto(photo, i, photos.length)) continue;
      pending.unsent.push(...photos.slice(i + 1));
      return;
    }
  });
  return !pending.unsent.length;
}

/** Gives up the photos that did not get through. */
export function forgetUnsent() {
  pending.unsent = [];
  limparEnvio();
}

export function removePhoto(index: number) {
  pending.photos.splice(index, 1);
  if (!pending.photos.length) aplicarTipo(pending.kind); // there is nothing left that a text would caption
  rotuloMidia(rotuloFotos());
  desenharMidiaComposer();
}

async function whileSending(work: () => Promise<void>) {
  pending.midiaEnviando = true;
  atualizarBotaoPublicar();
  try {
    await work();
  } finally {
    pending.midiaEnviando = false;
    atualizarBotaoPublicar();
    rotuloMidia(rotuloFotos());
    limparEnvio();
    const lost = pending.unsent.length;
    if (lost) pintarEnvio({ texto: lost > 1 ? `${lost} fotos não foram enviadas` : 'Uma foto não foi enviada', pct: 0, estado: 'erro' });
  }
}

/** Sends one photo of several. False when the person has to sign in first. */
async function sendPhoto(photo: File, i: number, count: number): Promise<boolean> {
  rotuloMidia('Enviando…');
  const showProgress = (fraction: number) => {
    const sent = fraction === 1;
    pintarEnvio({
      texto: `${sent ? 'Processando' : 'Enviando'} foto ${i + 1} de ${count}…`,
      pct: (100 * (i + fraction)) / count,
      estado: sent ? 'processando' : undefined,
    });
  };
  showProgress(0);
  const form = new FormData();
  form.append('image', photo);
  try {
    const { ok, status, data } = await enviarArquivoComProgresso('/api/upload', form, showProgress);
    if (status === 401) {
      pending.unsent.push(photo);
      void showSignInHint('publicar');
      return false;
    }
    if (ok && data.key) {
      pending.photos.push({ key: data.key, url: data.url ?? null });
      text.placeholder = 'Escreva uma legenda (opcional)…';
      desenharMidiaComposer();
      keepRest();
    } else avisoRapido(data.error || 'Falha no upload da foto.');
  } catch {
    pending.unsent.push(photo); // the line broke: what was framed is not lost
    avisoRapido('Erro ao enviar foto. Tente novamente.');
  }
  return true;
}
