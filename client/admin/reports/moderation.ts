import { truncate, withoutAccents } from '../../../common/text';
import { must } from '../../shell/dom/query';
import { redraw } from '../../shell/dom/redraw';
import { html } from '../../shell/html';
import { dataHora } from '../frame/format';
import { block, figures, mark, nothing, personName, table } from '../frame/pieces';
import { api, errorText } from '../frame/request';
import { toast } from '../frame/sheets';
import { onLoad } from '../frame/tabs';
import type { Moderacao } from '../records';

const DEFAULT_WEEKS = 4;
const EXCERPT_LENGTH = 160;
const AFTER_TERM = 40;

let modSemanas = DEFAULT_WEEKS;
/** What the box shows: a period that could not be read leaves the one before. */
let shownWeeks = DEFAULT_WEEKS;

async function carregarModeracao() {
  const weeks = modSemanas;
  const reply = await api<Moderacao>(`/api/admin/moderation?weeks=${weeks}`);
  if (weeks !== modSemanas) return; // another period was chosen meanwhile
  shownWeeks = weeks;
  redraw(must('#mod-box'), moderation(reply));
}

/** The beginning, unless the term stands further behind: without what is around it a joke looks like a threat. */
function excerptWith(term: string, body: string) {
  const end = withoutAccents(body).indexOf(withoutAccents(term)) + term.length + AFTER_TERM;
  return end > EXCERPT_LENGTH ? `…${truncate(body.slice(end - EXCERPT_LENGTH), EXCERPT_LENGTH)}` : truncate(body, EXCERPT_LENGTH);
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
    recentes.map(({ created_at, kind, entity_id, autor, username, user_sub, term, body }) => [
      dataHora(created_at),
      html`<span>${kind === 'post' ? mark('publicação') : mark('comentário', 'info')} ${entity_id && `#${entity_id}`}</span>`,
      html`<button class="link" data-ficha="${user_sub}">${personName(autor || user_sub || '—', username)}</button>`,
      mark(term, 'bad'),
      html`<span class="meta">${excerptWith(term, body)}</span>`,
    ]),
  );
  return html`${cards}${block('Por termo', '', terms)}${block('Últimos bloqueios', '', latest)}`;
}

const periods = must('#mod-filtros');

function choosePeriod(weeks: number) {
  modSemanas = weeks;
  for (const period of periods.querySelectorAll<HTMLElement>('[data-weeks]'))
    period.ariaPressed = String(Number(period.dataset.weeks) === weeks);
}

periods.addEventListener('click', async ({ target }) => {
  const chosen = (target as Element).closest<HTMLElement>('[data-weeks]');
  if (!chosen) return;
  const weeks = Number(chosen.dataset.weeks) || DEFAULT_WEEKS;
  choosePeriod(weeks);
  try {
    await carregarModeracao();
  } catch (error) {
    toast(errorText(error));
    if (weeks === modSemanas) choosePeriod(shownWeeks);
  }
});

onLoad('moderation', carregarModeracao);
