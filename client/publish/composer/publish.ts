import { highlight, loadFeed } from '../../feed';
import { showSignInHint } from '../../shell/account/guest';
import { $ } from '../../shell/dom/query';
import { api, RequestFailure } from '../../shell/request';
import { avisoRapido } from '../../shell/toast';
import { composer, draft, text } from '../field';
import type { NovoPost } from '../records';
import { atualizarBotaoPublicar } from './attached';
import { enviarVideoCurto } from './clip';
import { pending } from './pending';
import { sendAgain } from './photos';
import { collectPoll, isPollBegun } from './poll';
import { city, neighborhood, restore } from './rest';

/** Publishes what is written and attached. A clip is uploaded first, and published by the next tap. */
export async function publish(published: () => void) {
  if (pending.midiaEnviando) return avisoRapido('Aguarde a mídia terminar de carregar e processar.');
  if (pending.publicando) return;
  if (pending.clip && !pending.clip.key) {
    if (await enviarVideoCurto()) avisoRapido('Vídeo pronto ✓ Confira a prévia e toque em Publicar.');
    return;
  }
  if (pending.unsent.length && !(await sendAgain())) return;

  const post = typedPost();
  if (!post.body && !post.poll && !post.imageKey && !post.videoKey) return text.focus();
  const pollLeftOut = !post.poll && isPollBegun();
  lock(true);
  try {
    const reply = await api<{ id?: number; error?: string } | null>('/api/posts', {
      method: 'POST',
      body: JSON.stringify(post),
      key: draft.key,
    });
    if (reply?.unauthorized) return void showSignInHint('publicar');
    if (!reply || reply.error) throw new RequestFailure(reply?.error ?? '', reply);
    draft.drop();
    restore();
    published();
    await loadFeed(true);
    const card = $(`#feed [data-post-id="${reply.id}"]`);
    if (card) highlight(card); // the post may be in another city than the one that is being read
    window.setTimeout(() => avisoRapido('Publicado ✓'), pollLeftOut ? 1800 : 0); // why there is no poll is read first
  } catch (error) {
    const told = error instanceof RequestFailure && error.message;
    avisoRapido(told || 'Não foi possível publicar. Verifique sua conexão e tente novamente.');
  } finally {
    lock(false);
  }
}

function typedPost(): NovoPost {
  const { photos, clip, kind, sensitive } = pending;
  return {
    body: text.value.trim(),
    city: city().value,
    imageKey: photos[0]?.key ?? null,
    imageKeys: photos.map(({ key }) => key),
    videoKey: clip?.key ?? null,
    videoPoster: clip?.poster ?? null,
    videoWidth: clip?.largura || null,
    videoHeight: clip?.altura || null,
    videoDuration: clip?.duracao ?? null,
    poll: collectPoll(),
    kind,
    neighborhood: neighborhood().value.trim(),
    sensitive,
  };
}

/** What somebody changed while the post is on its way would be cleared with it, so nothing can be changed. */
function lock(publishing: boolean) {
  pending.publicando = text.readOnly = publishing;
  for (const place of composer.querySelectorAll<HTMLElement>('.extras, .tools > :not([name=publish])')) place.inert = publishing;
  atualizarBotaoPublicar();
}
