import { $, must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { onNewDay } from '../../shell/net/day';
import { latest } from '../../shell/net/latest';
import { icon } from '../../shell/ui/icon';
import { showLoadFailure } from '../failure';
import { askPositionAgain } from './position';
import { DESCUBRA_SECOES, type Section } from './sections';
import './discover.css';

/** Builds the accordion in every Discover card of the page. A card bears `data-descubra` and holds a list with the class `descubra-lista`. */
export function initDescubra() {
  for (const list of document.querySelectorAll<HTMLElement>('[data-descubra] .descubra-lista')) descubraMontar(list);
}

/** Builds one accordion, unless it is there. */
export function descubraMontar(list: HTMLElement) {
  if (list.dataset.built) return;
  list.dataset.built = '1';
  put(
    list,
    html`${DESCUBRA_SECOES.map(
      ({ id, title, icon: name }) => html`
        <details data-secao="${id}"><summary class="row">${icon(name)}<span class="grow name">${title}</span>${icon('chevron-down')}</summary><div aria-live="polite"></div></details>`,
    )}`,
  );
  for (const section of DESCUBRA_SECOES) {
    const item = must<HTMLDetailsElement>(`[data-secao="${section.id}"]`, list);
    const nextLoad = latest();
    const load = () => item.open && descubraCarregar(section, must('div', item), nextLoad());
    item.addEventListener('toggle', load);
    onNewDay(load);
  }
}

const loading = html`<p class="meta">Carregando…</p>`;

/** Loads a section afresh. */
async function descubraCarregar(section: Section, body: HTMLElement, signal: AbortSignal) {
  const reload = () => descubraCarregar(section, body, signal);
  put(body, loading);
  const content = await section.load().catch(() => null);
  if (signal.aborted) return;
  if (!content) return showLoadFailure(body, reload);
  const { more } = section;
  put(body, html`${content}${more && html`<a class="link" href="${more.href}">${more.label} →</a>`}`);
  $('[data-locate]', body)?.addEventListener('click', async () => {
    put(body, loading);
    await askPositionAgain();
    await reload();
    $('[data-locate]', body)?.focus({ preventScroll: true });
  });
}
