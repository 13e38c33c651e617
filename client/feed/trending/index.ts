import { cityQuery } from '../../shell/city';
import { $ } from '../../shell/dom/query';
import { element, html, type Markup, put } from '../../shell/html';
import { api } from '../../shell/request';
import { cidadeLabel } from '../../shell/session';
import { showSheet } from '../../shell/sheet';
import { state } from '../../shell/state';
import { badgeIco, icon } from '../../shell/ui/icon';
import type { Trending, TrendingPost } from '../records';
import './trending.css';

const MEDIA: Record<string, [symbol: string, word: string]> = { video: ['clapperboard', 'Rivir'], audio: ['volume-2', 'Áudio'] };

let asked = 0;

/** Fills every list of what is talked about: in the right column, in the feed and in the sheet. */
export async function loadTrending() {
  const mine = ++asked;
  const place = state.city === 'todas' ? 'no Brasil' : `em ${cidadeLabel(state.city)}`;
  const reply = await api<Trending>(`/api/trending${cityQuery()}`).catch(() => null);
  if (mine !== asked) return;
  if (!reply) {
    for (const list of document.querySelectorAll('.trending-list:has(> .wait)'))
      put(list, html`<p class="meta">Não foi possível carregar agora.</p>`);
    return;
  }
  const title = $('#trending-title');
  if (title) title.textContent = `Em alta ${place}`;
  const { hot, loved } = reply;
  const content = html`
    ${hot.length > 0 && part('message-circle', 'Mais comentados', 'comentários', hot)}
    ${loved.length > 0 && part('thumbs-up', 'Mais curtidos', 'curtidas', loved)}
    ${!hot.length && !loved.length && html`<p class="meta">Ainda não há dados — publique algo!</p>`}`;
  for (const list of document.querySelectorAll('.trending-list')) put(list, content);
}

const part = (symbol: string, name: string, unit: string, posts: TrendingPost[]): Markup => html`
  <section>
    <h3 class="meta">${icon(symbol)}${name}</h3>
    ${posts.map(
      ({ id, body, media_type, author_name, badge, score }) => html`
        <a class="row" href="/?post=${id}">
          <span class="grow">
            <span class="name cut">${body ? [...body].slice(0, 60).join('') : mediaName(media_type)}</span>
            <span class="meta cut">${score} ${unit} · <bdi>${author_name}</bdi> ${badgeIco(badge)}</span>
          </span>
        </a>`,
    )}
  </section>`;

function mediaName(type: string | null) {
  const [symbol, word] = MEDIA[type ?? ''] ?? ['image', 'Foto'];
  return html`${icon(symbol)} ${word}`;
}

const FOLDED = 'vorale_trending_mob_recolhido';

/** Between the phone, which has a sheet, and the wide screen, which has a column, the feed itself shows what is talked about. */
export function drawTrendingCard() {
  const card = $('#trending-card-mobile') as HTMLElement;
  put(
    card,
    html`
      <div class="card-head"><h2>Em alta no Brasil</h2><button class="icon-btn" id="btn-trending-mobile-toggle"></button></div>
      <div class="trending-list strip" id="trending-list-praca"><p class="meta wait">Carregando…</p></div>`,
  );
  const button = $('button', card) as HTMLElement;
  /** The page's root says it, so that the next first frame leaves no room for what is closed. */
  const fold = (folded: boolean) => {
    document.documentElement.toggleAttribute('data-trends-closed', folded);
    button.textContent = folded ? '▼' : '▲';
    button.title = folded ? 'Expandir' : 'Recolher';
    button.ariaLabel = `${button.title} o que está em alta`;
    button.ariaExpanded = String(!folded);
  };
  fold(localStorage.getItem(FOLDED) === '1');
  button.addEventListener('click', () => {
    const folded = localStorage.getItem(FOLDED) !== '1';
    if (folded) localStorage.setItem(FOLDED, '1');
    else localStorage.removeItem(FOLDED);
    fold(folded);
  });
}

let sheet: HTMLDialogElement | undefined;

/** What is talked about, on screens without a right column. */
export async function abrirTrending() {
  if (!sheet) {
    sheet = element<HTMLDialogElement>(html`
      <dialog class="sheet" id="trending-sheet" closedby="any" aria-labelledby="trending-sheet-title">
        <form class="sheet-head" method="dialog"><h2 id="trending-sheet-title">Em alta agora</h2><button class="icon-btn" id="trending-close" aria-label="Fechar">${icon('x')}</button></form>
        <div class="trending-list" id="trending-list-mobile"><p class="loading wait">Carregando…</p></div>
      </dialog>`);
    document.body.append(sheet);
  }
  showSheet(sheet);
  await loadTrending();
}
