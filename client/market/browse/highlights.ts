import { must } from '../../shell/dom/query';
import { html } from '../../shell/html';
import { get } from '../../shell/request';
import { state } from '../../shell/state';
import { showList } from '../../shell/ui/list';
import { renderMarketCard } from '../card';
import type { MarketItem, MarketPage } from '../records';
import { view } from './view';

const HIGHLIGHTS = 6;

const skeleton = html`<article class="offer skeleton"><span class="picture"></span><span class="price inline">R$ 0,00</span><span class="name">…</span></article>`;

/** What the city pays for and looks at most. */
export const loadDestaquesFeira = () =>
  showList<MarketItem>(must('#feira-destaques-lista', view), {
    load: async (signal) => {
      const query = new URLSearchParams({ city: state.city, limit: String(HIGHLIGHTS), sort: 'destaques' });
      return (await get<MarketPage>(`/api/market?${query}`, { signal })).items;
    },
    row: renderMarketCard,
    loading: html`${[skeleton, skeleton, skeleton]}`,
    empty: 'Ainda não tem destaque na sua cidade — anuncie e apareça aqui.',
    failure: 'Não foi possível carregar os destaques.',
  });
