/*
 * Publishes the chosen file: it saves the dating card, uploads the media with caption and city,
 * then reloads the stories and opens the new one. publishStory catches nothing, so an error leaves
 * it once the controls are restored, and showStoryFailure puts it into words; both are handed to
 * onSubmit together. The disabled state of the publish button doubles as the sign that an upload
 * is running.
 */
import { showSignInHint } from '../../../shell/account/guest';
import { isUnauthorized, RequestFailure, refusalText, upload, wasAnswered } from '../../../shell/request';
import { state } from '../../../shell/state';
import { avisoRapido } from '../../../shell/toast';
import { stories } from '../state';
import { loadStories } from '../strip';
import { openStory } from '../viewer';
import { salvarVovovoDoStory } from './dating-card';
import { closeStoryCreate, el, panel } from './panel';

const button = el<HTMLButtonElement>('sc-publish');
const hint = el('sc-hint');
const NO_CONNECTION = 'Sem conexão com o servidor. Tente de novo.';

/** Saves the dating card, uploads the story and shows it. A failure leaves the panel as it was. */
export async function publishStory() {
  const { file } = stories;
  if (!state.user) return showSignInHint();
  if (!file) return avisoRapido('Escolha uma imagem ou um vídeo primeiro.');
  // Remembered because the progress texts overwrite both; the `finally` block puts them back on
  // every way out, early returns included.
  const [label, text] = [button.textContent, hint.textContent];
  button.textContent = 'Enviando…';
  try {
    // The card goes first, and a falsy result stops the upload. `stories.file` is compared by
    // identity because it may be null or a different file after the wait.
    if (!(await salvarVovovoDoStory()) || stories.file !== file) return; // the panel may have been closed
    setLocked(true);
    await upload('/api/stories', formOf(file), { onProgress: (fraction) => showProgress(file, fraction) });
    await showPublished(file);
  } finally {
    setLocked(false);
    button.textContent = label;
    hint.textContent = text;
  }
}

export function showStoryFailure(error: unknown) {
  // A missing sign-in gets the hint instead of an error text, so it is asked first. fetch rejects
  // with a TypeError when the network fails, hence the connection message for that type.
  if (isUnauthorized(error)) void showSignInHint();
  else if (wasAnswered(error)) avisoRapido(refusalText(error, 'Não foi possível publicar o story.'));
  else if (error instanceof RequestFailure) avisoRapido(refusalText(error, NO_CONNECTION));
  else avisoRapido(error instanceof TypeError ? NO_CONNECTION : 'Não foi possível publicar.');
}

function formOf(file: File) {
  const form = new FormData();
  form.append('media', file);
  form.append('caption', el('sc-caption').value.trim());
  form.append('city', state.city);
  return form;
}

function showProgress({ type }: File, fraction: number) {
  // 0.426 shows as 43%. Rounding gives 100% from 0.995 on, but the closing texts wait for a
  // fraction of 1.
  const percent = `${Math.round(100 * fraction)}%`;
  const isVideo = type.startsWith('video/');
  if (fraction < 1) {
    button.textContent = `Enviando ${percent}`;
    hint.textContent = `Enviando mídia… ${percent}`;
  } else {
    button.textContent = isVideo ? 'Convertendo vídeo…' : 'Finalizando…';
    hint.textContent = isVideo ? '⏳ Convertendo e otimizando vídeo…' : '⏳ Finalizando…';
  }
}

/** Nothing can be edited or cancelled during the upload. */
function setLocked(sending: boolean) {
  button.disabled = el('sc-cancel').disabled = sending;
  for (const section of panel.querySelectorAll<HTMLElement>('.field, fieldset')) section.inert = sending;
}
// Escape raises `cancel` on a dialog. Letting it through would close the panel and empty
// `stories.file` in the middle of an upload.
panel.addEventListener('cancel', (event) => button.disabled && event.preventDefault());

async function showPublished(file: File) {
  // Read before closing, since the close handler sets `stories.file` to null.
  const isPanelOpen = stories.file === file; // otherwise the user has gone elsewhere, and is left there
  if (isPanelOpen) closeStoryCreate();
  void window.carregarFormVovovo?.();
  await loadStories();
  const own = stories.groups.find(({ isMe }) => isMe);
  // The group is looked up after the reload, when its position may have changed. With three items,
  // index 2 is opened.
  if (isPanelOpen && own) openStory(stories.groups.indexOf(own), own.items.length - 1); // the newest is the last
}
