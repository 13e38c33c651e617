import { showSignInHint } from '../../shell/account/guest';
import { carregarSelo, limiteDeClipe, medirVideo } from '../../shell/device/video';
import { fmtDuracao } from '../../shell/format';
import type { UploadResult } from '../../shell/records';
import { isUnauthorized, refusalText, upload, wasAnswered } from '../../shell/request';
import { avisoRapido } from '../../shell/toast';
import { textField } from '../field';
import {
  atualizarBotaoPublicar,
  desenharMidiaComposer,
  hasPhotos,
  limparEnvio,
  pintarEnvio,
  rotuloFotos,
  rotuloMidia,
} from './attachments';
import { CLIP_PLACEHOLDER } from './kinds';
import { type Clip, pending } from './pending';

const MAX_CLIP_BYTES = 20 * 1024 * 1024;

/** Attaches a clip for preview; the publish button uploads it. */
export async function prepararVideoComposer(file: File) {
  if (hasPhotos()) return avisoRapido('Envie um vídeo curto ou fotos, não os dois.');
  pending.midiaEnviando = true; // nothing else can be chosen while this one is measured
  const measure = await measureClip(file).finally(() => {
    pending.midiaEnviando = false;
  });
  if (!measure) return;
  replaceClip({
    file,
    preview: measure.width ? URL.createObjectURL(file) : null, // without a frame size the browser would play the sound alone
    key: null,
    url: null,
    poster: null,
    duracao: Math.max(1, Math.round(measure.duration)),
    largura: measure.width,
    altura: measure.height,
  });
  textField.placeholder = CLIP_PLACEHOLDER;
}

/** Its size and length, or none when it is too large or too long for this person. */
async function measureClip(file: File) {
  if (file.size > MAX_CLIP_BYTES) {
    avisoRapido('Clipe muito grande (máx. 20 MB).');
    return null;
  }
  await carregarSelo();
  const measure = await medirVideo(file);
  const limit = limiteDeClipe();
  if (measure.duration <= limit + 0.5) return measure; // one that states no length is measured by the server
  const more = limit < 180 ? ' — até 3 min é benefício de quem tem Selo.' : '.';
  avisoRapido(`Esse clipe tem ${fmtDuracao(measure.duration)}. O limite aqui é ${fmtDuracao(limit)}${more}`);
  return null;
}

/** Attaches another clip, or none. */
export function replaceClip(clip: Clip | null) {
  if (pending.clip?.preview) URL.revokeObjectURL(pending.clip.preview);
  pending.clip = clip;
  limparEnvio();
  rotuloMidia(rotuloFotos());
  desenharMidiaComposer();
  atualizarBotaoPublicar();
}

/** For a clip whose local file turns out not to play: the converted copy is shown once it is uploaded. */
export function dropLocalPreview() {
  if (!pending.clip?.preview) return;
  URL.revokeObjectURL(pending.clip.preview);
  pending.clip.preview = null;
  desenharMidiaComposer();
}

export function removerVideoComposer() {
  if (!pending.midiaEnviando) replaceClip(null);
}

/** Uploads the clip that is attached; true when the server has it. */
export async function enviarVideoCurto(): Promise<boolean> {
  const { clip } = pending;
  if (!clip?.file || pending.midiaEnviando) return false;
  pending.midiaEnviando = true;
  atualizarBotaoPublicar();
  desenharMidiaComposer();
  showProgress(0);
  const form = new FormData();
  form.append('image', clip.file);
  form.append('target', 'reel');
  try {
    const reply = await upload<UploadResult>('/api/upload', form, { onProgress: showProgress });
    if (!reply.key) throw new Error('The reply has no media key');
    clip.key = reply.key;
    clip.url = reply.url ?? null;
    clip.poster = reply.posterUrl ?? null;
    clip.duracao = Math.max(1, Math.round(reply.duration || clip.duracao));
    clip.largura = Math.round(reply.width || clip.largura);
    clip.altura = Math.round(reply.height || clip.altura);
    pintarEnvio({ texto: 'Vídeo pronto para publicar ✓', pct: 100, estado: 'ok' });
    rotuloMidia(rotuloFotos());
    textField.placeholder = CLIP_PLACEHOLDER;
  } catch (error) {
    showFailure(error);
  } finally {
    pending.midiaEnviando = false;
    atualizarBotaoPublicar();
    desenharMidiaComposer();
  }
  return !!clip.key;
}

function showFailure(error: unknown) {
  if (isUnauthorized(error)) {
    limparEnvio();
    rotuloMidia(rotuloFotos());
    return void showSignInHint('publicar');
  }
  const transportError = error instanceof TypeError && error.cause instanceof Error ? error.cause.message : '';
  const isRefused = wasAnswered(error) && error.status !== 429; // the same file would be refused again
  const texto = transportError === 'cancelado' ? 'Envio cancelado' : 'Não foi possível enviar o vídeo';
  pintarEnvio({ texto, pct: 0, estado: isRefused ? 'recusado' : 'erro' });
  rotuloMidia(isRefused ? 'Escolher outro' : 'Tentar de novo');
  const otherwise = transportError === 'rede' ? 'Sem conexão com o servidor. Tente de novo.' : 'Falha no envio do clipe. Tente de novo.';
  avisoRapido(refusalText(error, otherwise));
}

function showProgress(fraction: number) {
  if (fraction === 1) {
    pintarEnvio({ texto: 'Convertendo e otimizando vídeo…', estado: 'processando' });
    rotuloMidia('Convertendo…');
  } else {
    pintarEnvio({ texto: 'Enviando vídeo…', pct: 100 * fraction });
    rotuloMidia(`Enviando ${Math.round(100 * fraction)}%`);
  }
}
