import { $ } from '../../shell/dom/query';
import { whenIdle } from '../../shell/dom/timing';
import { fmtCount } from '../../shell/format';
import { api } from '../../shell/request';
import { state } from '../../shell/state';

/** Posts whose view was counted since the page was loaded. */
const vistosNestaSessao = new Set<number>();

/** Counts one view of a post and writes the new number on `card`. */
export async function registrarVisualizacao(postId: number | string | undefined, card: HTMLElement) {
  const id = Number(postId);
  if (!id || vistosNestaSessao.has(id)) return;
  vistosNestaSessao.add(id);
  const reply = await api<{ views?: number }>(`/api/posts/${id}/view`, { method: 'POST' }).catch(() => null);
  if (reply?.views === undefined) return;
  Object.assign(state.postsById.get(id) ?? {}, { views: reply.views });
  const place = $('[data-views]', card);
  if (!place) return;
  place.lastChild?.replaceWith(fmtCount(reply.views));
  place.ariaLabel = `${fmtCount(reply.views)} visualizações`;
}

const waiting = new WeakMap<Element, () => unknown>();
/** One card after the other: several requests in one frame would hold up the scrolling. */
let turns = Promise.resolve();

/** A card is seen when half of it is on screen, or when it fills half of the screen. */
const seenIO = new IntersectionObserver(
  (entries) => {
    for (const { target, intersectionRatio, intersectionRect, rootBounds } of entries) {
      if (intersectionRatio < 0.5 && intersectionRect.height < (rootBounds?.height ?? innerHeight) / 2) continue;
      seenIO.unobserve(target);
      turns = turns.then(whenIdle).then(() => void waiting.get(target)?.());
    }
  },
  { threshold: [0, 0.1, 0.2, 0.3, 0.4, 0.5] },
);

/** Does something once, when a card is seen. */
export function whenSeen(card: HTMLElement, act: () => unknown) {
  waiting.set(card, act);
  seenIO.observe(card);
}
