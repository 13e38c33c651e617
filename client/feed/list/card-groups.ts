import { releasePictures } from '../../shell/dom/pictures';
import { whenIdle } from '../../shell/dom/timing';
import { element, html } from '../../shell/html';
import { state } from '../../shell/state';
import { renderPost } from '../card';
import { bindPolls } from '../card/poll';

/** The first cards stand in the list itself, where late extras find a place among them. */
const LOOSE = 20;
const BUNDLE = 10;

/**
 * Where the next card of the feed goes. Further down cards come in bundles: the browser skips a far one whole, and its
 * cards rest. They keep their height and give up all else, or a long read would fill the memory of a phone.
 */
export function endOf(list: HTMLElement) {
  if (state.seenPosts.size <= LOOSE) return list;
  const last = list.lastElementChild;
  if (last?.matches('.bundle') && last.childElementCount < BUNDLE) return last;
  const bundle = list.appendChild(element(html`<div class="bundle"></div>`));
  nearIO.observe(bundle);
  return bundle;
}

const near = new WeakSet<Element>();

const nearIO = new IntersectionObserver(
  (entries) => {
    for (const { target, isIntersecting, boundingClientRect } of entries) {
      // Behind another view the feed has no height, and stays as the reader left it.
      if (isIntersecting === near.has(target) || !boundingClientRect.height) continue;
      if (isIntersecting) near.add(target);
      else near.delete(target);
      void follow(target, boundingClientRect.top < 0);
    }
  },
  { rootMargin: '300%' },
);

/** A card that is about to be seen waits for no spare time: in a fast scroll there is none, and the screen would stay empty. */
const dueIO = new IntersectionObserver(
  (entries) => {
    for (const { target, isIntersecting } of entries) if (isIntersecting) wake(target as HTMLElement);
  },
  { rootMargin: '125%' },
);

/** Wakes the cards of a bundle that comes near, or lets those of a far one rest: one at a time, the nearest first. */
async function follow(bundle: Element, above: boolean) {
  const comes = near.has(bundle);
  const cards = [...bundle.querySelectorAll<HTMLElement>('.card-post')];
  if (comes) for (const card of cards) dueIO.observe(card);
  for (const card of above ? cards.reverse() : cards) {
    if (near.has(bundle) !== comes) return; // the reader has turned round
    if (comes) {
      wake(card);
      await layOutAhead(card);
    } else rest(card);
    await whenIdle();
  }
}

/** Left alone, the browser lays a card out in the very frame that first paints it, and both together take too long. */
export async function layOutAhead(card: HTMLElement) {
  await whenIdle();
  void card.firstElementChild?.clientHeight; // to answer, it has to do the layout now
}

/** A resting card is no post's card for anybody else: what happens to its post meanwhile is in the record. */
function rest(card: HTMLElement) {
  dueIO.unobserve(card);
  const plays = [...card.querySelectorAll<HTMLMediaElement>('audio, video')].some(({ paused }) => !paused);
  if (!card.dataset.postId || plays || card.contains(document.activeElement)) return;
  card.dataset.resting = card.dataset.postId;
  delete card.dataset.postId;
  releasePictures(card);
  card.replaceChildren();
}

function wake(card: HTMLElement) {
  dueIO.unobserve(card);
  if (!card.dataset.resting) return;
  const post = state.postsById.get(Number(card.dataset.resting));
  if (!post) return card.remove(); // deleted meanwhile
  const fresh = renderPost(post);
  delete card.dataset.resting;
  delete card.dataset.resolved;
  Object.assign(card.dataset, fresh.dataset);
  card.append(...fresh.childNodes);
  bindPolls(card);
}
