import { html, put } from '../../shell/html';
import { icon } from '../../shell/ui/icon';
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
  for (const [i, item] of [...list.children].entries())
    item.addEventListener('toggle', () => (item as HTMLDetailsElement).open && descubraCarregar(DESCUBRA_SECOES[i] as Section, item));
}

/** The latest load of each open section: what an earlier one brings is late. */
const latest = new WeakMap<Element, symbol>();

/** Loads a section afresh. */
async function descubraCarregar(section: Section, item: Element) {
  const body = item.lastElementChild as HTMLElement;
  const mine = Symbol(section.id);
  latest.set(body, mine);
  put(body, html`<p class="meta">Carregando…</p>`);
  const content = await section.load().catch(() => html`<p class="meta">Não foi possível carregar agora.</p>`);
  if (latest.get(body) !== mine) return;
  const { more } = section;
  put(body, html`${content}${more && html`<a class="link" href="${more.href}">${more.label} →</a>`}`);
  body.querySelector('[data-locate]')?.addEventListener('click', async () => {
    put(body, html`<p class="meta">Carregando…</p>`);
    await askPositionAgain();
    await descubraCarregar(section, item);
    body.querySelector<HTMLElement>('[data-locate]')?.focus({ preventScroll: true });
  });
}
