import { $ } from '../../shell/dom/query';
import { fmtCount } from '../../shell/format';
import { api } from '../../shell/request';
import type { Comment } from '../records';

/** Comments whose view was counted since the page was loaded. */
const comentariosVistos = new Set<number>();

/** How many of a conversation count as read when it opens. */
const READ = 60;

/** Counts a view of each comment that is drawn inside `escopo`, and writes the new numbers there. */
export function registrarVisualizacoesComentarios(escopo: HTMLElement, lista: Comment[]) {
  for (const { id } of lista.slice(0, READ)) {
    if (!id || comentariosVistos.has(id)) continue;
    comentariosVistos.add(id);
    void countView(escopo, id);
  }
}

async function countView(escopo: HTMLElement, id: number) {
  const reply = await api<{ views?: number }>(`/api/comments/${id}/view`, { method: 'POST' }).catch(() => null);
  const counter = $(`[data-comment-id="${id}"] .comment-views-n, [data-comment="${id}"] .rc-views-n`, escopo);
  if (counter && reply?.views !== undefined) counter.textContent = fmtCount(reply.views);
}
