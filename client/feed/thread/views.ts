import { $ } from '../../shell/dom/query';
import { fmtCount } from '../../shell/format';
import { post } from '../../shell/request';
import type { Comment } from '../records';

/** Comments whose view was counted since the page was loaded. */
const comentariosVistos = new Set<number>();

/** How many comments count as read when a post opens. */
const MAX_COUNTED = 60;

/** Counts a view of each comment that is drawn inside `escopo`, and writes the new numbers there. */
export function registrarVisualizacoesComentarios(escopo: HTMLElement, lista: Comment[]) {
  for (const comment of lista.slice(0, MAX_COUNTED)) {
    const { id } = comment;
    if (!id || comentariosVistos.has(id)) continue;
    comentariosVistos.add(id);
    void countView(escopo, comment);
  }
}

async function countView(escopo: HTMLElement, comment: Comment) {
  const { id } = comment;
  const reply = await post<{ views?: number }>(`/api/comments/${id}/view`).catch(() => null); // the counter keeps its number
  if (reply?.views === undefined) return;
  comment.comment_views = reply.views;
  $(`[data-comment-id="${id}"] .comment-views-n, [data-comment="${id}"] .rc-views-n`, escopo)?.replaceChildren(fmtCount(reply.views));
}
