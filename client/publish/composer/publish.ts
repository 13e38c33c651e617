import { highlight, loadFeed } from '../../feed';
import { showSignInHint } from '../../shell/account/guest';
import { $ } from '../../shell/dom/query';
import { isUnauthorized, post, showError } from '../../shell/request';
import { avisoRapido } from '../../shell/toast';
import { composer, draft, textField } from '../field';
import type { NovoPost } from '../records';
import { atualizarBotaoPublicar } from './attachments';
import { enviarVideoCurto } from './clip';
import { city, neighborhood, restoreDraft } from './draft';
import { pending } from './pending';
import { retryPhotos } from './photos';
import { collectPoll, hasPollInput } from './poll';

/** Publishes what is written and attached. A clip is uploaded first, and published by the next tap. */
export async function publish(onPublished: () => void) {
  if (pending.midiaEnviando) return avisoRapido('Aguarde a mídia terminar de carregar e processar.');
  if (pending.isPublishing) return;
  if (pending.clip && !pending.clip.key) {
    if (await enviarVideoCurto()) avisoRapido('Vídeo pronto ✓ Confira a prévia e toque em Publicar.');
    return;
  }
  if (pending.failedPhotos.length && !(await retryPhotos())) return;

  const newPost = readPost();
  if (!newPost.body && !newPost.poll && !newPost.imageKey && !newPost.videoKey) return textField.focus();
  const pollLeftOut = !newPost.poll && hasPollInput();
  setLocked(true);
  try {
    const reply = await post<{ id: number } | null>('/api/posts', newPost, { key: draft.key });
    if (!reply) throw new Error('The reply is no JSON');
    draft.drop();
    restoreDraft();
    onPublished();
    await loadFeed(true);
    const card = $(`#feed [data-post-id="${reply.id}"]`);
    if (card) highlight(card); // the post may be in another city than the one that is being read
    window.setTimeout(() => avisoRapido('Publicado ✓'), pollLeftOut ? 1800 : 0); // after the toast about the poll
  } catch (error) {
    if (isUnauthorized(error)) void showSignInHint('publicar');
    else showError(error, 'Não foi possível publicar. Verifique sua conexão e tente novamente.');
  } finally {
    setLocked(false);
  }
}

function readPost(): NovoPost {
  const { photos, clip, kind, sensitive } = pending;
  return {
    body: textField.value.trim(),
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

/** Edits made during the request would be cleared unpublished, so none are possible. */
function setLocked(publishing: boolean) {
  pending.isPublishing = textField.readOnly = publishing;
  for (const section of composer.querySelectorAll<HTMLElement>('.extras, .tools > :not([name=publish])')) section.inert = publishing;
  atualizarBotaoPublicar();
}
