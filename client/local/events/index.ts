import { MINUTE_MS } from '../../../common/time';
import { abrirConversaCom } from '../../conversations';
import { compartilharLink } from '../../feed';
import { impulsionarItem } from '../../market';
import { cidadeLabel, citiesLoaded, onCity, showCity } from '../../shell/city';
import { must } from '../../shell/dom/query';
import { html, put } from '../../shell/html';
import { onNewDay } from '../../shell/net/day';
import { poll } from '../../shell/net/poll';
import { get } from '../../shell/request';
import type { Route } from '../../shell/router';
import { sessionKnown } from '../../shell/session';
import { state } from '../../shell/state';
import { withBusyButton } from '../../shell/ui/busy-button';
import { showList } from '../../shell/ui/list';
import { missingBlock } from '../../shell/ui/retry';
import { tabs } from '../../shell/ui/tabs';
import { drawPlaces } from '../map';
import type { Evento } from '../records';
import { openTicketPanel } from '../tickets';
import { eventCard, eventDate } from './card';
import { initEventos } from './form';
import { isOver } from './ride';
import { view } from './view';

type Scope = 'proximos' | 'passados';

interface Page {
  events: Evento[];
  nextCursor: string | null;
}

const EMPTY: Record<Scope, string> = {
  proximos: 'Nenhum evento cadastrado no momento. Seja a primeira pessoa a divulgar!',
  passados: 'Nenhum evento aconteceu por aqui ainda.',
};

const list = must('#eventos-pagina', view);
/** Above the list: the event that a link names, where the list does not hold it. */
const linkedBox = must('#evento-aberto', view);
const map = must('#eventos-mapa', view);
const mapButton = must('#eventos-ver-mapa', view);

let scope: Scope = 'proximos';
/** What that box holds. */
let linked: Evento[] = [];
/** All that can be tapped. */
let shown = new Map<number, Evento>();
let refresh: (() => Promise<void>) | undefined;
let listedCity = '';

const selectTab = tabs<Scope>(must('#eventos-abas', view), (chosen) => {
  scope = chosen;
  return loadList();
});
selectTab(scope);
initEventos(async (id) => {
  scope = 'proximos';
  selectTab(scope);
  await loadList();
  await showLinked(id);
});
showCityName();
onNewDay(() => linked.length && put(linkedBox, html`${linked.map(eventCard)}`));
poll(dropEnded, { everyMs: MINUTE_MS, immediate: false });
onCity(() => {
  showCityName();
  if (state.view === 'eventos' && listedCity !== state.city) void loadList();
});
mapButton.addEventListener('click', () => showMap());
if (matchMedia('(width >= 75rem)').matches) showMap(true);

const taps: Record<string, (event: Evento) => unknown> = {
  share: shareEvent,
  talk: ({ author_sub, author_name }) => abrirConversaCom(author_sub, author_name),
  checkin: async (event) => (await import('../checkin/sheet')).abrirCheckinEvento(event),
  tickets: openTicketPanel,
  boost: ({ id, title }) => impulsionarItem('event', id, title || 'Evento'),
};

view.addEventListener('click', ({ target }) => {
  const button = (target as Element).closest<HTMLButtonElement>('[data-do]');
  const event = shown.get(Number(button?.closest<HTMLElement>('[data-event]')?.dataset.event));
  if (button && event) void withBusyButton(button, async () => taps[button.dataset.do ?? '']?.(event));
});

/** What has ended since the list was read is neither "Acontecendo agora" nor worth a ride. */
async function dropEnded() {
  const hasEnded = [...shown.values()].some((event) => isOver(event) && !linked.includes(event));
  if (hasEnded && scope === 'proximos' && state.view === 'eventos') await refresh?.();
}

function showCityName() {
  must('#eventos-cidade', view).textContent = cidadeLabel(state.city);
}

async function loadList() {
  listedCity = state.city;
  refresh = undefined;
  linked = [];
  put(linkedBox, html``);
  ({ refresh } = await showList<Evento>(list, {
    async load(signal, cursor) {
      const query = new URLSearchParams({ city: state.city });
      if (scope === 'passados') query.set('scope', scope);
      if (cursor) query.set('cursor', cursor);
      const { events, nextCursor } = await get<Page>(`/api/events?${query}`, { signal });
      if (!cursor) shown = new Map();
      for (const event of [...linked, ...events]) shown.set(event.id, event);
      if (!signal.aborted) drawMap();
      return { items: events, next: nextCursor };
    },
    async elsewhere(signal) {
      const { events } = await get<Page>(`/api/events${scope === 'passados' ? '?scope=passados' : ''}`, { signal });
      for (const event of events) shown.set(event.id, event);
      if (!signal.aborted) drawMap();
      return events;
    },
    row: eventCard,
    loading: html`<p class="loading">Carregando eventos…</p>`,
    empty: EMPTY[scope],
    failure: 'Não foi possível carregar os eventos.',
  }));
}

export async function loadEventosView({ query, signal, returning }: Route) {
  await Promise.all([sessionKnown, citiesLoaded()]);
  const asked = query.get('city')?.toLowerCase();
  const city = state.cities.find(({ slug, name }) => slug === asked || name.toLowerCase() === asked);
  if (city && city.slug !== state.city && !returning) showCity(city.slug);
  const wanted = Number(/^#ev-(\d+)$/.exec(location.hash)?.[1] ?? query.get('id'));
  if (returning && refresh && listedCity === state.city) return refresh(); // who comes back finds the cards at their place
  await loadList();
  if (wanted && !signal.aborted) await showLinked(wanted, signal);
}

/** Brings the event that a link names into sight, also one of another city or one that is over. */
async function showLinked(id: number, signal?: AbortSignal) {
  if (!shown.has(id)) {
    ({ events: linked } = await get<Page>(`/api/events?id=${id}`, { signal }));
    for (const event of linked) shown.set(event.id, event);
    if (linked.length) put(linkedBox, html`${linked.map(eventCard)}`);
    else linkedBox.replaceChildren(missingBlock('Este evento não está aqui agora.', { href: '/eventos', label: 'Ver eventos' }));
    drawMap();
  }
  const card = document.getElementById(`ev-${id}`);
  card?.classList.add('linked');
  card?.scrollIntoView({ behavior: 'smooth', block: 'center' });
}

function shareEvent(event: Evento) {
  const title = event.title || 'Evento';
  return compartilharLink({
    titulo: title,
    texto: `${title}${event.place && ` — ${event.place}`}${eventDate(event) && ` · ${eventDate(event)}`}`,
    url: `${location.origin}/eventos#ev-${event.id}`,
  });
}

function showMap(open = map.hidden) {
  map.hidden = !open;
  mapButton.ariaExpanded = String(open);
  drawMap();
}

function drawMap() {
  if (map.hidden) return;
  const places = [...shown.values()].map(({ id, title, place, lat, lng }) => ({
    lat,
    lng,
    title,
    detail: place,
    href: `/eventos#ev-${id}`,
  }));
  void drawPlaces(map, places);
}
