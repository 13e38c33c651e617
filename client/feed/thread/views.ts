import { $ } from '../../shell/dom/query';
import { fmtCount } from '../../shell/format';
import { viewReporter } from '../card/report-views';
import type { Comment } from '../records';

const reportView = viewReporter('/api/comments/views');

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
  const views = await reportView(id);
  if (views === undefined) return;
  comment.comment_views = views;
  const counter = $(`[data-comment-id="${id}"] .comment-views-n`, escopo);
  counter?.replaceChildren(fmtCount(views));
  if (counter?.parentElement) counter.parentElement.ariaLabel = `${fmtCount(views)} visualizações`;
}
