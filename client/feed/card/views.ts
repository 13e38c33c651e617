import { $ } from '../../shell/dom/query';
import { whenIdle } from '../../shell/dom/timing';
import { fmtCount } from '../../shell/format';
import { post } from '../../shell/request';
import { state } from '../../shell/state';

/** Posts whose view was counted since the page was loaded. */
const vistosNestaSessao = new Set<number>();

/** Counts one view of a post and writes the new number on `card`. */
export async function registrarVisualizacao(postId: number | string | undefined, card: HTMLElement) {
  const id = Number(postId);
  if (!id || vistosNestaSessao.has(id)) return;
  vistosNestaSessao.add(id);
  const reply = await post<{ views?: number }>(`/api/posts/${id}/view`).catch(() => null); // the counter keeps its number
  if (reply?.views === undefined) return;
  Object.assign(state.postsById.get(id) ?? {}, { views: reply.views });
  const counter = $('[data-views]', card);
  if (!counter) return;
  counter.lastChild?.replaceWith(fmtCount(reply.views));
  counter.ariaLabel = `${fmtCount(reply.views)} visualizações`;
}

const callbacks = new WeakMap<Element, () => unknown>();
/** One card after the other: several requests in one frame would hold up the scrolling. */
let queue = Promise.resolve();

/** A card is seen when half of it is on screen, or when it fills half of the screen. */
const postViewsIO = new IntersectionObserver(
  (entries) => {
    for (const { target, intersectionRatio, intersectionRect, rootBounds } of entries) {
      if (intersectionRatio < 0.5 && intersectionRect.height < (rootBounds?.height ?? innerHeight) / 2) continue;
      postViewsIO.unobserve(target);
      queue = queue.then(whenIdle).then(() => void callbacks.get(target)?.());
    }
  },
  { threshold: [0, 0.1, 0.2, 0.3, 0.4, 0.5] },
);

/** Does something once, when a card is seen. */
export function whenSeen(card: HTMLElement, callback: () => unknown) {
  callbacks.set(card, callback);
  postViewsIO.observe(card);
}
