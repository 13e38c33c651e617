import { must } from '../../shell/dom/query';
import { html } from '../../shell/html';
import { get } from '../../shell/request';
import { state } from '../../shell/state';
import { showList } from '../../shell/ui/list';
import { renderMarketCard } from '../card';
import type { MarketItem, MarketPage } from '../records';
import { view } from './view';

export const HIGHLIGHTS = 6;

const skeleton = html`<article class="offer skeleton"><span class="picture"></span><span class="price inline">R$ 0,00</span><span class="name">…</span></article>`;

/** The first listings of the city: what was paid for, then the newest. Asks for them unless `answer` brings them. */
export const loadDestaquesFeira = (answer?: Promise<MarketPage>) =>
  showList<MarketItem>(must('#feira-destaques-lista', view), {
    async load(signal) {
      const query = new URLSearchParams({ city: state.city, limit: String(HIGHLIGHTS) });
      const ask = () => get<MarketPage>(`/api/market?${query}`, { signal });
      const { items } = await (answer?.catch(ask) ?? ask());
      return items.slice(0, HIGHLIGHTS);
    },
    row: renderMarketCard,
    loading: html`${[skeleton, skeleton, skeleton]}`,
    empty: 'Ainda não tem destaque na sua cidade — anuncie e apareça aqui.',
    failure: 'Não foi possível carregar os destaques.',
  });
