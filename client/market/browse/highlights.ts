import { must } from '../../shell/dom/query';
import { html } from '../../shell/html';
import { get } from '../../shell/request';
import { state } from '../../shell/state';
import { showList } from '../../shell/ui/list';
import { renderMarketCard } from '../card';
import type { MarketItem, MarketPage } from '../records';
import { view } from './view';

export const HIGHLIGHTS = 6;

const skeleton = html`
  <article class="offer skeleton"><a>
    <span class="picture"></span><span class="price inline">R$ 0,00</span><span class="name">…</span><span class="meta">…<br>…</span><span class="meta">…</span>
  </a></article>`;

let list: { city: string; refresh?: () => Promise<void> } | undefined;
let coming: Promise<MarketPage> | undefined;

/**
 * The first listings of the city: what was paid for, then the newest. Asks for them unless `answer` brings them. Those on screen stay
 * until then, or all that is below would move under the finger.
 */
export async function loadDestaquesFeira(answer?: Promise<MarketPage>) {
  coming = answer;
  if (list?.refresh && list.city === state.city) return list.refresh();
  const opened = { city: state.city };
  list = opened;
  const shown = await showList<MarketItem>(must('#feira-destaques-lista', view), {
    async load(signal) {
      const query = new URLSearchParams({ city: state.city, limit: String(HIGHLIGHTS) });
      const ask = () => get<MarketPage>(`/api/market?${query}`, { signal });
      const first = coming?.catch(ask) ?? ask();
      coming = undefined;
      return (await first).items.slice(0, HIGHLIGHTS);
    },
    row: renderMarketCard,
    loading: html`${[skeleton, skeleton, skeleton]}`,
    empty: 'Ainda não tem destaque na sua cidade — anuncie e apareça aqui.',
    failure: 'Não foi possível carregar os destaques.',
  });
  Object.assign(opened, shown);
}
