/*
 * Publishes the chosen file from start to end: dating card, upload, reload, viewer. Refusals come
 * back as a reply and are read from its status and `error`, while thrown errors end in the
 * `catch`; both become short notices here. The publish button's disabled state marks a run in
 * progress, for repeated calls as well as for Escape.
 */
import { showSignInHint } from '../../shell/account/guest';
import { enviarArquivoComProgresso } from '../../shell/request';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { salvarVovovoDoStory } from './card';
import { el, panel } from './panel';
import { stories } from './state';
import { loadStories } from './strip';
import { openStory } from './viewer';

const button = el<HTMLButtonElement>('sc-publish');
const hint = el('sc-hint');

/** Saves the dating card, sends the story up and shows it. What fails leaves everything as it was. */
export async function publishStory() {
  const { file } = stories;
  if (!state.user) return showSignInHint();
  if (!file) return avisoRapido('Escolha uma imagem ou um vídeo primeiro.');
  // Without this, a second call would remember 'Enviando…' as the label to put back, and send the
  // file twice.
  if (button.disabled) return;
  const [label, text] = [button.textContent, hint.textContent];
  // Disabled before the card is saved, so Escape is refused from here on through the listener
  // below. The fields and the cancel button stay usable until lock(true).
  button.disabled = true;
  button.textContent = 'Enviando…';
  try {
    // The file may have been dropped or replaced during the wait, and comparing identity catches
    // both.
    if (!(await salvarVovovoDoStory()) || stories.file !== file) return; // they may have closed the panel
    lock(true);
    const { ok, status, data } = await enviarArquivoComProgresso('/api/stories', formOf(file), (fraction) => showProgress(file, fraction));
    // Comes before the general refusal, so that a lost session brings the sign-in hint. An `error`
    // in the data counts as a refusal even when the status is fine.
    if (status === 401) return void showSignInHint();
    if (!ok || data.error) return avisoRapido(data.error || 'Não foi possível publicar o story.');
    await showPublished(file);
  } catch (error) {
    avisoRapido((error as Error).message === 'rede' ? 'Sem conexão com o servidor. Tente de novo.' : 'Não foi possível publicar.');
  } finally {
    // Reached after showPublished has finished too, so a successful upload stays locked until the
    // stories are reloaded.
    lock(false);
    button.textContent = label;
    hint.textContent = text;
  }
}

function formOf(file: File) {
  const form = new FormData();
  form.append('media', file);
  form.append('caption', el('sc-caption').value.trim());
  form.append('city', state.city);
  return form;
}

function showProgress({ type }: File, fraction: number) {
  // 0.5 shows as 50%. At 1 the sending is over and the texts turn to what is still awaited, the
  // reply.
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

/** What is on its way can neither be changed nor cancelled. */
function lock(sending: boolean) {
  button.disabled = el('sc-cancel').disabled = sending;
  for (const part of panel.querySelectorAll<HTMLElement>('.field, fieldset')) part.inert = sending;
}
panel.addEventListener('cancel', (event) => button.disabled && event.preventDefault());

async function showPublished(file: File) {
  // Has to be read before the panel closes, as closing may change `stories.file`.
  const waited = stories.file === file; // else they went elsewhere meanwhile, and stay there
  if (waited) panel.close();
  void window.carregarFormVovovo?.();
  await loadStories();
  // Searched after the reload, as positions may have shifted; -1 means there is no own group, and
  // nothing is opened.
  const own = stories.groups.findIndex(({ isMe }) => isMe);
  if (waited && own >= 0) openStory(own);
}
