import { showSignInHint } from '../../shell/account/guest';
import { carregarSelo, limiteDeClipe, medirVideo } from '../../shell/device/video';
import { fmtDuracao } from '../../shell/format';
import { enviarArquivoComProgresso } from '../../shell/request';
import { avisoRapido } from '../../shell/toast';
import { text } from '../field';
import { atualizarBotaoPublicar, desenharMidiaComposer, hasPhotos, limparEnvio, pintarEnvio, rotuloFotos, rotuloMidia } from './attached';
import { CAPTION } from './kinds';
import { type Clip, pending } from './pending';

const LARGEST = 20 * 1024 * 1024;

/** Attaches a clip. It is not sent yet: people look at it first. */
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
  text.placeholder = CAPTION;
}

/** Its size and length, or none when it is too large or too long for this person. */
async function measureClip(file: File) {
  if (file.size > LARGEST) {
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
    const { ok, status, data } = await enviarArquivoComProgresso('/api/upload', form, showProgress);
    if (status === 401) {
      limparEnvio();
      rotuloMidia(rotuloFotos());
      void showSignInHint('publicar');
    } else if (!ok || !data.key) throw new Error('recusado');
    else {
      clip.key = data.key;
      clip.url = data.url ?? null;
      clip.poster = data.posterUrl ?? null;
      clip.duracao = Math.max(1, Math.round(data.duration || clip.duracao));
      clip.largura = Math.round(data.width || clip.largura);
      clip.altura = Math.round(data.height || clip.altura);
      pintarEnvio({ texto: 'Vídeo pronto para publicar ✓', pct: 100, estado: 'ok' });
      rotuloMidia(rotuloFotos());
      text.placeholder = CAPTION;
    }
  } catch (error) {
    const { message } = error as Error;
    pintarEnvio({ texto: message === 'cancelado' ? 'Envio cancelado' : 'Não foi possível enviar o vídeo', pct: 0, estado: 'erro' });
    rotuloMidia('Tentar de novo');
    avisoRapido(message === 'rede' ? 'Sem conexão com o servidor. Tente de novo.' : 'Falha no envio do clipe. Tente de novo.');
  } finally {
    pending.midiaEnviando = false;
    atualizarBotaoPublicar();
    desenharMidiaComposer();
  }
  return !!clip.key;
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
