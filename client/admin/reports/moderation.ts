import { truncate } from '../../../common/text';
import { must } from '../../shell/dom/query';
import { redraw } from '../../shell/dom/redraw';
import { html } from '../../shell/html';
import { dataHora } from '../frame/format';
import { block, figures, mark, nothing, table } from '../frame/pieces';
import { api } from '../frame/request';
import { onLoad } from '../frame/tabs';
import type { Moderacao } from '../records';

const DEFAULT_WEEKS = 4;
const EXCERPT_LENGTH = 160;

let modSemanas = DEFAULT_WEEKS;

export async function carregarModeracao() {
  const weeks = modSemanas;
  const reply = await api<Moderacao>(`/api/admin/moderation?weeks=${weeks}`);
  if (weeks === modSemanas) redraw(must('#mod-box'), moderation(reply)); // another period may have been chosen meanwhile
}

function moderation({ total, weeks, porTipo, termos, recentes }: Moderacao) {
  const countOf = (kind: string) => porTipo.find((one) => one.kind === kind)?.n ?? 0;
  const cards = figures([
    ['Bloqueios', total, `últimas ${weeks} semanas`],
    ['Publicações', countOf('post'), 'barradas ao publicar'],
    ['Comentários', countOf('comment'), 'barrados ao comentar'],
    ['Termos', termos.length, 'diferentes nesse período'],
  ]);
  if (!total) return html`${cards}${nothing('Nada barrado pela moderação nesse período.')}`;
  const terms = table(
    ['Termo', 'Total', 'Posts', 'Comentários', 'Pessoas', 'Último'],
    termos.map(({ term, n, posts, comentarios, pessoas, ultimo }) => [
      mark(term, 'bad'),
      html`<b>${n}</b>`,
      posts,
      comentarios,
      pessoas,
      dataHora(ultimo),
    ]),
  );
  const latest = table(
    ['Quando', 'Tipo', 'Autor', 'Termo', 'Trecho barrado'],
    recentes.map(({ created_at, kind, entity_id, autor, user_sub, term, body }) => [
      dataHora(created_at),
      html`<span>${kind === 'post' ? mark('publicação') : mark('comentário', 'info')} ${entity_id && `#${entity_id}`}</span>`,
      html`<bdi>${autor || user_sub || '—'}</bdi>`,
      mark(term, 'bad'),
      html`<span class="meta">${truncate(body, EXCERPT_LENGTH)}</span>`,
    ]),
  );
  return html`${cards}${block('Por termo', '', terms)}${block('Últimos bloqueios', '', latest)}`;
}

const periods = must('#mod-filtros');

periods.addEventListener('click', ({ target }) => {
  const chosen = (target as Element).closest<HTMLElement>('[data-weeks]');
  if (!chosen) return;
  modSemanas = Number(chosen.dataset.weeks) || DEFAULT_WEEKS;
  for (const period of periods.children) period.ariaPressed = String(period === chosen);
  carregarModeracao().catch(() => {}); // the box keeps what it showed
});

onLoad('moderation', carregarModeracao);
