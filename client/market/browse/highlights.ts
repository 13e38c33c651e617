import { must } from '../../shell/dom/query';
import { wait } from '../../shell/dom/timing';
import { html } from '../../shell/html';
import { get } from '../../shell/request';
import { state } from '../../shell/state';
import { showList } from '../../shell/ui/list';
import { renderMarketCard } from '../card';
import type { MarketItem, MarketPage } from '../records';
import { view } from './view';

const HIGHLIGHTS = 6;
const MAX_WAIT_MS = 1000;

const skeleton = html`<article class="offer skeleton"><span class="picture"></span><span class="price inline">R$ 0,00</span><span class="name">…</span></article>`;

let loading: Promise<MarketItem[]> = Promise.resolve([]);

/** The listings of the strip; none after a failure, or when they are late: the grid does not wait for a lost answer. */
export const highlights = () => Promise.race([loading.catch(() => []), wait(MAX_WAIT_MS).then((): MarketItem[] => [])]);

/** The first listings of the city: what was paid for, then the newest. The grid shows those that follow. */
export const loadDestaquesFeira = () =>
  showList<MarketItem>(must('#feira-destaques-lista', view), {
    load(signal) {
      const query = new URLSearchParams({ city: state.city, limit: String(HIGHLIGHTS) });
      loading = get<MarketPage>(`/api/market?${query}`, { signal }).then(({ items }) => items);
      return loading;
    },
    row: renderMarketCard,
    loading: html`${[skeleton, skeleton, skeleton]}`,
    empty: 'Ainda não tem destaque na sua cidade — anuncie e apareça aqui.',
    failure: 'Não foi possível carregar os destaques.',
  });
