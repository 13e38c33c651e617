import { $ } from '../../shell/dom/query';
import { wait } from '../../shell/dom/timing';
import { api } from '../../shell/request';
import { state } from '../../shell/state';
import { renderPost } from '../card';
import { highlight } from '../card/highlight';
import { bindPolls } from '../card/poll';
import { registrarVisualizacao } from '../card/views';
import type { Post } from '../records';

const feed = $('#feed') as HTMLElement;
const cardOf = (id: number) => $(`[data-post-id="${id}"]`, feed);

/** How long the post waits for the list that it belongs to. */
const PATIENCE = 4500;
let opened = 0;

/** Shows the post that the feed's address names: on its card, or first in the list when it is not among the first posts. */
export async function abrirPostDoLink(id: number, list: Promise<unknown>) {
  // Whoever comes back to this address wants their old place.
  if (!id || (history.state?.linked === id && cardOf(id))) return;
  const mine = ++opened;
  history.replaceState({ ...history.state, linked: id }, '');
  await Promise.race([list, wait(PATIENCE)]);
  const card = cardOf(id) ?? (await fetchCard(id));
  if (!card || mine !== opened) return;
  $(`[data-resting="${id}"]`, feed)?.remove(); // its place far down the list
  if (!cardOf(id)) feed.prepend(card);
  void registrarVisualizacao(id, card);
  highlight(card);
  await list; // a first page that comes this late has emptied the list
  if (mine !== opened || !state.seenPosts.size) return;
  if (!cardOf(id)) feed.prepend(card);
  state.seenPosts.add(id); // its own page of the list does not bring it again
}

/** None for a post that is gone: then the feed stays as it is. */
async function fetchCard(id: number) {
  const reply = await api<{ post: Post }>(`/api/posts/${id}`).catch(() => null);
  if (!reply) return null;
  const card = renderPost(reply.post);
  bindPolls(card);
  return card;
}
