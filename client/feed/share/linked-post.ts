import { $, must } from '../../shell/dom/query';
import { wait } from '../../shell/dom/timing';
import { element, html } from '../../shell/html';
import { get, isMissing } from '../../shell/request';
import type { Route } from '../../shell/router';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { renderPost } from '../card';
import { highlight } from '../card/highlight';
import { bindPolls } from '../card/poll';
import { refreshPost } from '../card/refresh';
import { registrarVisualizacao } from '../card/views';
import type { Post } from '../records';

/** How long the post waits for the first page, which it may be part of, or for what is new about it. */
const WAIT_MS = 4500;

const list = must('#feed');
const cardOf = (id: number) => $(`[data-post-id="${id}"]`, list);

/**
 * Shows the post that the feed's address names: on its card, or first in the list when it is not among the first posts. An old
 * card lacks what a notice has called somebody for, such as the first comment.
 */
export async function abrirPostDoLink(id: number, firstPage: Promise<unknown>, { signal, returning }: Route, isOld = false) {
  if (signal.aborted) return; // the view was opened again while this file loaded
  if (returning && cardOf(id)) return; // whoever comes back to this address wants their old place
  const placeholder = element(html`<p class="loading">Carregando publicação…</p>`);
  list.before(placeholder); // or one would take the feed's first post for it
  signal.addEventListener('abort', () => placeholder.remove());
  if (isOld) await refreshPost(id, { signal, timeoutMs: WAIT_MS }).catch(() => {});
  await Promise.race([firstPage, wait(WAIT_MS)]);
  const card = cardOf(id) ?? (await fetchCard(id, signal));
  placeholder.remove();
  if (!card || signal.aborted) return;
  $(`[data-emptied="${id}"]`, list)?.remove(); // its place far down the list
  if (!cardOf(id)) list.prepend(card);
  void registrarVisualizacao(id, card);
  highlight(card);
  await firstPage; // one that comes this late has emptied the list
  if (signal.aborted || !state.seenPosts.size) return;
  if (!cardOf(id)) list.prepend(card);
  state.seenPosts.add(id); // its own page of the list does not bring it again
}

/** Null for a post that is gone or did not arrive: then the feed stays as it is. */
async function fetchCard(id: number, signal: AbortSignal) {
  const reply = await get<{ post: Post }>(`/api/posts/${id}`, { signal }).catch((error) => {
    if (isMissing(error)) avisoRapido('Esta publicação não está mais aqui.', 4000);
    return null;
  });
  if (!reply) return null;
  const card = renderPost(reply.post);
  bindPolls(card);
  return card;
}
