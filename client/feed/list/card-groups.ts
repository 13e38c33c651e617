import { releasePictures } from '../../shell/dom/pictures';
import { whenIdle } from '../../shell/dom/timing';
import { element, html } from '../../shell/html';
import { state } from '../../shell/state';
import { renderPost } from '../card';
import { bindPolls } from '../card/poll';
import { playerPositions, restorePlayerPositions } from '../media/positions';

/** The first cards are children of the list itself, where late extras find a place among them. */
const UNGROUPED_CARDS = 20;
const CARDS_PER_GROUP = 10;

/**
 * Where the next card of the feed goes. Further down cards come in groups: the browser skips a far group whole, and its cards
 * are emptied. They keep their height and release all else, or a long read would fill the memory of a phone.
 */
export function containerForNextCard(list: HTMLElement) {
  if (state.seenPosts.size <= UNGROUPED_CARDS) return list;
  const last = list.lastElementChild;
  if (last?.matches('.card-group') && last.childElementCount < CARDS_PER_GROUP) return last;
  const group = list.appendChild(element(html`<div class="card-group"></div>`));
  nearGroupsIO.observe(group);
  return group;
}

const nearGroups = new WeakSet<Element>();

const nearGroupsIO = new IntersectionObserver(
  (entries) => {
    for (const { target, isIntersecting, boundingClientRect } of entries) {
      // Behind another view the feed has no height, and stays as the reader left it.
      if (isIntersecting === nearGroups.has(target) || !boundingClientRect.height) continue;
      if (isIntersecting) nearGroups.add(target);
      else nearGroups.delete(target);
      void updateGroup(target, boundingClientRect.top < 0);
    }
  },
  { rootMargin: '300%' },
);

/** A card that is about to be seen does not wait for idle time: in a fast scroll there is none, and the screen would stay empty. */
const dueCardsIO = new IntersectionObserver(
  (entries) => {
    for (const { target, isIntersecting } of entries) if (isIntersecting) refillCard(target as HTMLElement);
  },
  { rootMargin: '125%' },
);

/** Refills the cards of a group that comes near, or empties those of a far one: one at a time, the nearest first. */
async function updateGroup(group: Element, above: boolean) {
  const near = nearGroups.has(group);
  const cards = [...group.querySelectorAll<HTMLElement>('.card-post')];
  if (near) for (const card of cards) dueCardsIO.observe(card);
  for (const card of above ? cards.reverse() : cards) {
    if (nearGroups.has(group) !== near) return; // the reader has turned round
    if (near) {
      refillCard(card);
      await layOutAhead(card);
    } else emptyCard(card);
    await whenIdle();
  }
}

/** Left alone, the browser lays a card out in the very frame that first paints it, and both together take too long. */
export async function layOutAhead(card: HTMLElement) {
  await whenIdle();
  void card.firstElementChild?.clientHeight; // forces the layout
}

const pausedAt = new WeakMap<Element, number[]>();

/** An emptied card has no `data-post-id`, so nothing draws on it: what happens to its post meanwhile must be in the record. */
function emptyCard(card: HTMLElement) {
  dueCardsIO.unobserve(card);
  const plays = [...card.querySelectorAll<HTMLMediaElement>('audio, video')].some(({ paused }) => !paused);
  if (!card.dataset.postId || plays || card.contains(document.activeElement)) return;
  pausedAt.set(card, playerPositions(card));
  card.dataset.emptied = card.dataset.postId;
  delete card.dataset.postId;
  releasePictures(card);
  card.replaceChildren();
}

function refillCard(card: HTMLElement) {
  dueCardsIO.unobserve(card);
  if (!card.dataset.emptied) return;
  const post = state.postsById.get(Number(card.dataset.emptied));
  if (!post) return card.remove(); // deleted meanwhile
  const fresh = renderPost(post);
  delete card.dataset.emptied;
  delete card.dataset.resolved;
  Object.assign(card.dataset, fresh.dataset);
  card.append(...fresh.childNodes);
  restorePlayerPositions(card, pausedAt.get(card) ?? []);
  bindPolls(card);
}
