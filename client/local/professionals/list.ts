import { must } from '../../shell/dom/query';
import { html } from '../../shell/html';
import { get } from '../../shell/request';
import { showList } from '../../shell/ui/list';
import { drawPlaces } from '../map';
import type { Profissional } from '../records';
import { detailsUrl, renderProCard } from './card';
import { categoryLabel } from './categories';
import { prosState } from './state';
import { view } from './view';

/** Few enough that people reach what follows the list. */
const PAGE_SIZE = 12;
const MAX_ON_MAP = 50;

interface Page {
  professionals: Profissional[];
  total: number;
  nextCursor: number | null;
}

const map = must('#pros-mapa', view);
const mapButton = must('#pros-ver-mapa', view);
const isWide = matchMedia('(width >= 75rem)');
/** Whether somebody has opened or closed the map. */
let isMapChosen = false;
const title = must('#pshop-titulo-lista', view);
const count = must('#pshop-count', view);

/** The professionals that the filters let through. The last call is the one that is drawn. */
export async function loadProfissionaisView() {
  title.textContent = prosState.cat === 'todas' ? 'Profissionais e empresas' : categoryLabel(prosState.cat);
  count.textContent = '';
  let total = 0;
  await showList<Profissional, number>(must('#pros-grid', view), {
    async load(signal, cursor) {
      const boosts = get<{ boosts: { ref_id: string }[] }>('/api/boosts/active?kind=professional', { signal }).catch(() => null);
      const page = await get<Page>(`/api/profissionais?${filterQuery({ limit: PAGE_SIZE, cursor })}`, { signal });
      prosState.boostedPros = new Set((await boosts)?.boosts.map(({ ref_id }) => String(ref_id))); // without an answer nobody is marked
      total = page.total;
      const before = cursor ? prosState.prosLista : [];
      prosState.prosLista = [...before, ...page.professionals];
      const found = prosState.prosLista.length;
      // A wide screen has room for the map, but not above an empty list: whoever follows from elsewhere would stand below the screen.
      if (!signal.aborted && !isMapChosen) showMap(isWide.matches && found > 0);
      if (!signal.aborted)
        count.textContent = found ? `${found}${page.nextCursor ? '+' : ''} ${found === 1 ? 'resultado' : 'resultados'}` : '';
      return { items: page.professionals, next: page.nextCursor };
    },
    async elsewhere(signal) {
      const query = filterQuery({ limit: PAGE_SIZE });
      query.delete('cidade');
      const { professionals } = await get<Page>(`/api/profissionais?${query}`, { signal });
      prosState.prosLista = [...prosState.prosLista, ...professionals];
      return professionals;
    },
    row: renderProCard,
    empty: () =>
      total === 0 && !prosState.q && prosState.cat === 'todas'
        ? 'Ainda não há profissionais ou empresas cadastrados por aqui. Anuncie o seu e apareça para quem procura.'
        : 'Nenhum profissional ou empresa encontrada para este filtro.',
    loading: html`<p class="loading">Carregando profissionais e empresas…</p>`,
    failure: 'Não foi possível carregar os profissionais agora.',
    more: 'Ver mais profissionais',
  });
  await drawMap();
}

function filterQuery({ limit, cursor }: { limit: number; cursor?: number }) {
  const { q, cat, cidade, nota, ordem } = prosState;
  const query = new URLSearchParams();
  if (q) query.set('q', q);
  if (cat !== 'todas') query.set('cat', cat);
  if (cidade && cidade !== 'todas') query.set('cidade', cidade);
  if (nota) query.set('nota', String(nota));
  query.set('ordem', ordem);
  query.set('limit', String(limit));
  if (cursor) query.set('cursor', String(cursor));
  return query;
}

/** Opens or closes the map of what the list finds. */
export function toggleMap() {
  isMapChosen = true;
  showMap(!!map.hidden);
  return drawMap();
}

function showMap(open: boolean) {
  map.hidden = !open;
  mapButton.ariaExpanded = String(open);
}

async function drawMap() {
  if (map.hidden) return;
  const query = filterQuery({ limit: MAX_ON_MAP });
  const page = await get<Page>(`/api/profissionais?${query}`).catch(() => null); // the list beside it reports the failure
  if (!page || String(query) !== String(filterQuery({ limit: MAX_ON_MAP }))) return;
  // Where a city has nobody, the list goes on with the whole country, and so does the map.
  const found = page.professionals.length ? page.professionals : prosState.prosLista;
  await drawPlaces(
    map,
    found.map((pro) => ({ lat: pro.lat, lng: pro.lng, title: pro.name, detail: pro.title, href: detailsUrl(pro) })),
  );
}
