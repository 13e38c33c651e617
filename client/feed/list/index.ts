import { advertLink } from '../../../common/routes';
import { releasePictures } from '../../shell/dom/pictures';
import { $ } from '../../shell/dom/query';
import { wait, whenIdle } from '../../shell/dom/timing';
import { add, html, type Markup, put } from '../../shell/html';
import { api } from '../../shell/request';
import { runIsolated } from '../../shell/router';
import { onSession } from '../../shell/session';
import { state } from '../../shell/state';
import { avisoRapido } from '../../shell/toast';
import { renderPost } from '../card';
import { bindPolls } from '../card/poll';
import { replaceCard } from '../card/refresh';
import { registrarVisualizacao, whenSeen } from '../card/views';
import { postsBeforeWall, renderSoftWallPraca } from '../guest';
import type { FeedPage, Post } from '../records';
import { endOf, layOutAhead } from './card-groups';

const feed = {
  /** Grows with each request: a late answer knows that it is late. */
  asked: 0,
  /** The request that brought the first page on screen. */
  first: 0,
  /** What the list shows or is about to show: whose posts, and of which kind. */
  shows: '',
  loading: false,
};

const chosen = () => [state.feedScope === 'seguindo' ? 'seguindo' : state.city, state.boardKind, reader].join();

/** Who reads: unknown until the session has answered. The first page is asked for before, and the server knows who asks. */
let reader: string | undefined;
const sessionKnown = new Promise<void>((resolve) => {
  onSession((user) => {
    const first = reader === undefined;
    reader = user?.sub ?? '';
    if (first) {
      feed.shows = feed.shows && chosen();
      drawOwnCards();
    }
    resolve();
  });
});

/** Opens the feed. What is there stays there, so whoever comes back finds the old place. */
export async function showFeed() {
  if (feed.shows !== chosen()) await loadFeed(true);
}

/** Loads a page of the feed: the next one, or with `reset` the first. */
export async function loadFeed(reset = false) {
  if (feed.loading && !reset) return;
  const mine = ++feed.asked;
  const list = $('#feed') as HTMLElement;
  if (reset) {
    // At first the page brings its own sign of waiting.
    if (!$('.skeleton, .loading', list)) {
      releasePictures(list);
      put(list, html`<p class="loading">Carregando o feed…</p>`);
    }
    feed.shows = chosen();
    state.cursor = null;
    state.seenPosts.clear();
  }
  feed.loading = true;
  list.ariaBusy = 'true';
  try {
    const page = await api<FeedPage>(address());
    if (mine !== feed.asked) return;
    if (page.unauthorized || page.requiresLogin) return showInstead(list, joinToFollow);
    await drawPage(list, page, mine);
  } catch (error) {
    if (mine !== feed.asked) return;
    console.warn('[vorale]', error);
    if (state.seenPosts.size) return avisoRapido('Não foi possível carregar o feed agora.');
    feed.shows = ''; // the next visit tries again
    showInstead(
      list,
      html`<p>Não foi possível carregar o feed agora.</p><button class="btn quiet" data-do="reload-feed">Tentar de novo</button>`,
    );
  } finally {
    if (mine === feed.asked) {
      feed.loading = false;
      list.ariaBusy = 'false';
    }
  }
}

function address() {
  const city = state.feedScope === 'seguindo' ? 'seguindo' : state.city;
  const kind = state.boardKind && `&kind=${state.boardKind}`;
  const cursor = state.cursor ? `&cursor=${encodeURIComponent(state.cursor)}` : '';
  return `/api/feed?city=${encodeURIComponent(city)}&limit=20${kind}${cursor}`;
}

async function drawPage(list: HTMLElement, page: FeedPage, mine: number) {
  const first = !state.cursor && !state.seenPosts.size;
  if (first) {
    feed.first = mine;
    put(list, introduction(page));
    if (!page.posts.length) add(list, html`<div class="empty">${state.feedScope === 'seguindo' ? nobodyYet : nothingYet}</div>`);
  }
  const fresh = page.posts.filter((post) => !state.seenPosts.has(post.id));
  // What fits on a screen is shown first. The rest comes card by card, so that a slow phone goes on scrolling meanwhile.
  while (fresh.length && state.seenPosts.size < postsBeforeWall()) {
    const cards = fresh.splice(0, state.seenPosts.size ? 1 : 3).map((post) => addCard(list, post));
    if (!document.hidden) {
      if (!first) for (const card of cards) await layOutAhead(card);
      await whenIdle();
    }
    await Promise.race([sessionKnown, wait(3000)]); // a guest does not see all of them
    if (mine !== feed.asked) return;
  }
  if (fresh.length)
    await renderSoftWallPraca(list, loadFeed); // the same page is asked for again, and gives the rest
  else state.cursor = page.nextCursor;
  offerMore(!fresh.length && !!page.nextCursor);
  if (first) runIsolated(async () => (await import('./extras')).addExtras(list, page, () => feed.first === mine));
}

function addCard(list: HTMLElement, post: Post) {
  state.seenPosts.add(post.id);
  const card = renderPost(post);
  bindPolls(card);
  endOf(list).append(card);
  countView(card, post);
  return card;
}

const countView = (card: HTMLElement, { id }: Post) => whenSeen(card, () => registrarVisualizacao(id, card));

/** Cards of the reader's own posts look different, and some were drawn before it was known who reads. */
function drawOwnCards() {
  for (const card of document.querySelectorAll<HTMLElement>('[data-author-sub]')) {
    const post = card.dataset.authorSub === reader && state.postsById.get(Number(card.dataset.postId));
    if (post) countView(replaceCard(card, post), post);
  }
}

/** What stands above the first posts. */
const introduction = ({ coldStart, sponsored }: FeedPage) => html`
  ${
    coldStart &&
    html`<p class="notice"><span>🔥 <b>Em alta na Voralê</b> — ${
      coldStart === 'seguindo' ? 'siga pessoas para montar seu feed.' : 'ainda sem posts nesta cidade; mostrando os mais curtidos da rede.'
    }</span></p>`
  }
  ${
    sponsored &&
    html`
      <article class="post">
        <div class="card promo">
          <p class="meta"><span class="tag">Patrocinado</span></p>
          <h2>${sponsored.title}</h2>
          <p>${sponsored.body}</p>
          ${advertLink(sponsored.link) && html`<a class="btn quiet" href="${advertLink(sponsored.link)}" target="_blank" rel="noopener nofollow sponsored">Saiba mais</a>`}
        </div>
      </article>`
  }`;

const joinToFollow = html`
  <h2>Feed Seguindo</h2>
  <p>Entre na sua conta para acompanhar o que seus amigos e pessoas seguidas estão postando.</p>
  <a class="btn" href="/entrar">Entrar na Voralê</a>`;

const nobodyYet = html`
  <h2>Você ainda não tem publicações de quem segue</h2>
  <p>Siga pessoas legais na Zazur Geral para ver as novidades delas reunidas aqui!</p>
  <button class="btn" data-scope="todas">Explorar Zazur Geral</button>`;

const nothingYet = html`<p>Nada por aqui ainda. Seja a primeira pessoa a publicar! 🎉</p>`;

function showInstead(list: HTMLElement, message: Markup) {
  put(list, html`<div class="empty">${message}</div>`);
  offerMore(false);
}

/** Loads the next page before the reader gets to the end of this one. */
const nearEnd = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && loadFeed(), { rootMargin: '600px' });

function offerMore(more: boolean) {
  const button = $('#btn-more') as HTMLElement;
  button.hidden = !more;
  nearEnd.unobserve(button); // watched anew, it tells at once when it is still near
  nearEnd.observe(button);
}
