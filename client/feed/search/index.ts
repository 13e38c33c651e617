import { openLayer } from '../../shell/dom/layers';
import { $ } from '../../shell/dom/query';
import { emojiBandeiras, fmtCount } from '../../shell/format';
import { add, element, html, put, type Value } from '../../shell/html';
import { api, failureText } from '../../shell/request';
import { state } from '../../shell/state';
import { gerarAvatar } from '../../shell/ui/avatar';
import { renderPost } from '../card';
import { bindPolls } from '../card/poll';
import { descubraMontar } from '../discover';
import type { Found, Person } from '../records';
import view from './search.html';
import './search.css';

const panel = element(view);
const field = $<HTMLInputElement>('#search-input', panel) as HTMLInputElement;
const results = $('#search-dropdown', panel) as HTMLElement;
const status = $('#search-status', panel) as HTMLElement;
const discover = $('[data-descubra]', panel) as HTMLElement;
$('.top-bar')?.append(panel);

const magnifiers = document.querySelectorAll<HTMLElement>('[data-search]');

/** Grows with each search: a late answer knows that it is late. */
let searchSeq = 0;
let searchTipo = 'tudo';
let searchTimer = 0;
/** Says that the strip was closed by itself. */
let closed = () => {};
/** What had the focus before. */
let opener: Element | null = null;

/** Opens or closes the search strip under the top bar. */
export function abrirBuscaVorale(open: boolean) {
  if (panel.hidden !== open) return;
  panel.hidden = !open;
  for (const button of magnifiers) button.ariaExpanded = String(open);
  if (open) {
    opener = document.activeElement;
    descubraMontar($('.descubra-lista', discover) as HTMLElement);
    closed = openLayer(() => abrirBuscaVorale(false)); // another view, too, closes what lies over this one
    return requestAnimationFrame(() => field.focus());
  }
  field.value = '';
  showDiscover();
  closed();
}

export const toggleSearch = () => abrirBuscaVorale(!!panel.hidden);

/** Searches for a tag that somebody tapped in a text. */
export function searchTag({ dataset }: HTMLElement) {
  abrirBuscaVorale(true);
  field.value = `#${dataset.tag}`;
  return runSearch(field.value);
}

/** Empties the results and shows Discover in their place. */
function showDiscover() {
  searchSeq++;
  window.clearTimeout(searchTimer);
  results.replaceChildren();
  results.hidden = true;
  discover.hidden = false;
  say('');
}

const say = (text: string, visible = true) => {
  status.classList.toggle('only-read', !visible);
  status.textContent = text;
};

export async function runSearch(typed: string) {
  abrirBuscaVorale(true);
  const text = typed.trim();
  if (text.length < 2) return showDiscover();
  const mine = ++searchSeq;
  discover.hidden = true;
  results.hidden = false;
  results.replaceChildren();
  say('Buscando…');
  try {
    const found = await api<Found>(`/api/search?q=${encodeURIComponent(text)}&tipo=${searchTipo}`);
    if (mine === searchSeq) draw(text, found);
  } catch (error) {
    if (mine !== searchSeq) return;
    say(failureText(error));
    add(results, html`<p class="more"><button class="btn quiet" data-again>Tentar de novo</button></p>`);
  }
}

function draw(text: string, { users = [], groups = [], posts = [] }: Partial<Found>) {
  const count = users.length + groups.length + posts.length;
  if (!count) return say(`Nada encontrado para “${text}”. Tente outras palavras. 🔍`);
  say(`${count} ${count === 1 ? 'resultado' : 'resultados'}`, false);
  put(
    results,
    html`
      ${users.length > 0 && section('👤 Pessoas', users.map(personRow))}
      ${groups.length > 0 && section('👥 Grupos', groups.map(groupRow))}
      ${posts.length > 0 && section('💬 Publicações')}`,
  );
  for (const post of posts) {
    const card = renderPost(post);
    bindPolls(card);
    results.lastElementChild?.append(card);
  }
}

const section = (title: string, rows?: Value) => html`<section><h2>${title}</h2>${rows}</section>`;

const placeName = (slug: string) => state.cities.find((city) => city.slug === slug)?.name ?? slug;

const personRow = ({ sub, name, picture, username, city }: Person) => html`
  <a class="row" href="/perfil?u=${encodeURIComponent(sub)}">
    <span class="avatar"><img src="${picture || gerarAvatar(name)}" alt="" width="44" height="44" loading="lazy"></span>
    <span class="grow"><b class="name cut"><bdi>${name || 'Sem nome'}</bdi></b><span class="meta cut">${[username && `@${username}`, placeName(city)].filter(Boolean).join(' · ')}</span></span>
  </a>`;

const groupRow = ({ id, name, city, members }: Found['groups'][number]) => html`
  <a class="row" href="/grupos/${id}">
    <span class="grow"><b class="name cut"><bdi>${name}</bdi></b><span class="meta cut">${emojiBandeiras(html`${city === 'todas' ? '🇧🇷 Brasil inteiro' : placeName(city)}`)} · ${fmtCount(members || 0)} membro(s)</span></span>
  </a>`;

field.addEventListener('input', () => {
  window.clearTimeout(searchTimer);
  searchTimer = window.setTimeout(() => runSearch(field.value), 280);
});

panel.addEventListener('submit', (event) => {
  event.preventDefault();
  window.clearTimeout(searchTimer);
  void runSearch(field.value);
});

panel.addEventListener('keydown', ({ key }) => key === 'Escape' && leave());

panel.addEventListener('click', ({ target }) => {
  const button = (target as Element).closest<HTMLElement>('button');
  if (button?.id === 'search-panel-close') leave();
  if (button?.matches('[data-again]')) void runSearch(field.value);
  if (!button?.matches('.search-filtro')) return;
  for (const chip of panel.querySelectorAll('.search-filtro')) chip.ariaPressed = String(chip === button);
  searchTipo = button.dataset.tipo ?? 'tudo';
  if (field.value.trim().length >= 2) void runSearch(field.value);
});

/** Closes the strip and gives the focus back. */
function leave() {
  abrirBuscaVorale(false);
  (opener as HTMLElement | null)?.focus({ preventScroll: true });
}

const isPartOfSearch = (element: Element) =>
  !element.isConnected || !!element.closest('#search-panel, [data-search], [data-tag], dialog, [popover]');

document.addEventListener('click', ({ target }) => {
  if (!panel.hidden && !results.hidden && !isPartOfSearch(target as Element)) showDiscover();
});

// Whoever goes on by keyboard would otherwise be behind the strip without seeing where.
document.addEventListener('focusin', ({ target }) => {
  const element = target as Element;
  if (!panel.hidden && element.matches(':focus-visible') && !isPartOfSearch(element)) abrirBuscaVorale(false);
});
