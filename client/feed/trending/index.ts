import { shorten } from '../../../common/text';
import { cidadeLabel, cityQuery } from '../../shell/city';
import { deviceStorage } from '../../shell/device/storage';
import { $, must } from '../../shell/dom/query';
import { html, type Markup, put } from '../../shell/html';
import { latest } from '../../shell/net/latest';
import { get } from '../../shell/request';
import { openSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { badgeIco, icon } from '../../shell/ui/icon';
import { showLoadFailure } from '../failure';
import type { Trending, TrendingPost } from '../records';
import './trending.css';

const MEDIA_NAMES: Record<string, [symbol: string, word: string]> = { video: ['clapperboard', 'Rivir'], audio: ['volume-2', 'Áudio'] };

const nextLoad = latest();

/** Fills every list of what is talked about: in the right column, in the feed and in the sheet. */
export async function loadTrending() {
  const signal = nextLoad();
  const reply = await get<Trending>(`/api/trending${cityQuery()}`, { signal }).catch(() => null);
  if (signal.aborted) return;
  if (!reply) {
    for (const list of document.querySelectorAll('.trending-list:has(> .wait)')) showLoadFailure(list, loadTrending); // filled ones stay
    return;
  }
  const title = $('#trending-title');
  if (title) title.textContent = state.city === 'todas' ? 'Em alta no Brasil' : `Em alta em ${cidadeLabel(state.city)}`;
  const { hot, loved } = reply;
  const content = html`
    ${hot.length > 0 && ranking('message-circle', 'Mais comentados', 'comentários', hot)}
    ${loved.length > 0 && ranking('thumbs-up', 'Mais curtidos', 'curtidas', loved)}
    ${!hot.length && !loved.length && html`<p class="meta">Ainda não há dados — publique algo!</p>`}`;
  for (const list of document.querySelectorAll('.trending-list')) put(list, content);
}

const ranking = (symbol: string, name: string, unit: string, posts: TrendingPost[]): Markup => html`
  <section>
    <h3 class="meta">${icon(symbol)}${name}</h3>
    ${posts.map(
      ({ id, body, media_type, author_name, badge, score }) => html`
        <a class="row" href="/?post=${id}">
          <span class="grow">
            <span class="name cut">${body ? shorten(body, 60) : mediaName(media_type)}</span>
            <span class="meta cut">${score} ${unit} · <bdi>${author_name}</bdi> ${badgeIco(badge)}</span>
          </span>
        </a>`,
    )}
  </section>`;

function mediaName(type: string | null) {
  const [symbol, word] = MEDIA_NAMES[type ?? ''] ?? ['image', 'Foto'];
  return html`${icon(symbol)} ${word}`;
}

const COLLAPSED_KEY = 'vorale_trending_mob_recolhido';

/** Between the phone, which has a sheet, and the wide screen, which has a column, the feed itself shows what is talked about. */
export function drawTrendingCard() {
  const card = must('#trending-card-mobile');
  put(
    card,
    html`
      <h2>Em alta no Brasil</h2>
      <div class="trending-list strip" id="trending-list-praca"><p class="meta wait">Carregando…</p></div>
      <button class="icon-btn" id="btn-trending-mobile-toggle"></button>`,
  );
  const button = must('button', card);
  /** The page's root says it, so that the next first frame leaves no room for what is closed. */
  const setCollapsed = (collapsed: boolean) => {
    document.documentElement.toggleAttribute('data-trends-closed', collapsed);
    button.textContent = collapsed ? '▼' : '▲';
    button.title = collapsed ? 'Expandir' : 'Recolher';
    button.ariaLabel = `${button.title} o que está em alta`;
    button.ariaExpanded = String(!collapsed);
  };
  setCollapsed(deviceStorage.get(COLLAPSED_KEY) === '1');
  button.addEventListener('click', () => {
    const collapsed = deviceStorage.get(COLLAPSED_KEY) !== '1';
    if (collapsed) deviceStorage.set(COLLAPSED_KEY, '1');
    else deviceStorage.remove(COLLAPSED_KEY);
    setCollapsed(collapsed);
  });
}

/** What is talked about, on screens without a right column. */
export async function abrirTrending() {
  const list = html`<div class="trending-list" id="trending-list-mobile"><p class="loading wait">Carregando…</p></div>`;
  openSheet('Em alta agora', list).id = 'trending-sheet';
  await loadTrending();
}
