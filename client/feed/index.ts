import { $ } from '../shell/helpers';
import { add, html, put } from '../shell/html';
import { api, failureText } from '../shell/request';
import { state } from '../shell/state';
import { avisoRapido } from '../shell/toast';
import { postCard } from './card';
import { startCities } from './cities';
import type { FeedPage, Post } from './post';

const feed = {
  /** Grows with each request: a late answer knows that it is late. */
  asked: 0,
  /** The city whose first page is on screen or on its way. */
  city: '',
  loading: false,
};

/** Opens the feed. What is there stays there, so whoever comes back finds the old place. */
export async function showFeed() {
  if (feed.city !== state.city) await loadFeed(true);
}

/** Loads a page of the chosen city's feed: the next one, or with `reset` the first. */
export async function loadFeed(reset = false) {
  if (feed.loading && !reset) return;
  const mine = ++feed.asked;
  const list = $('#feed') as HTMLElement;
  $('.empty', list)?.remove();
  if (reset) {
    if (!$('.skeleton', list)) put(list, html`<p class="loading">Carregando o feed…</p>`); // at first the page brings its own
    feed.city = state.city;
    state.cursor = null;
    state.seenPosts.clear();
  }
  feed.loading = true;
  list.ariaBusy = 'true';
  try {
    const cursor = state.cursor ? `&cursor=${encodeURIComponent(state.cursor)}` : '';
    const page = await api<FeedPage>(`/api/feed?city=${encodeURIComponent(state.city)}&limit=20${cursor}`);
    if (mine !== feed.asked) return;
    if (reset) list.replaceChildren();
    await drawPage(list, page);
  } catch (error) {
    if (mine !== feed.asked) return;
    if (!state.seenPosts.size) feed.city = ''; // the next visit tries again
    const notice = html`<p class="empty">${failureText(error)} <button class="btn quiet" data-do="reload-feed">Tentar de novo</button></p>`;
    if (state.seenPosts.size) add(list, notice);
    else put(list, notice);
  } finally {
    if (mine === feed.asked) {
      feed.loading = false;
      list.ariaBusy = 'false';
    }
  }
}

async function drawPage(list: HTMLElement, { posts, nextCursor }: FeedPage) {
  const mine = feed.asked;
  const fresh = posts.filter((post) => !state.seenPosts.has(post.id));
  for (const post of fresh) remember(post);
  if (state.seenPosts.size) {
    // What fits on a screen is shown before the rest is drawn.
    add(list, html`${fresh.slice(0, 3).map(postCard)}`);
    await new Promise((resolve) => setTimeout(resolve));
    if (mine !== feed.asked) return;
    add(list, html`${fresh.slice(3).map(postCard)}`);
  } else put(list, html`<p class="empty">Nada por aqui ainda. Seja a primeira pessoa a publicar! 🎉</p>`);
  state.cursor = nextCursor;
  const more = $('#btn-more') as HTMLElement;
  more.hidden = !nextCursor;
  nearEnd.unobserve(more); // watched anew, it tells at once when it is still near
  nearEnd.observe(more);
}

/** Loads the next page before the reader gets to the end of this one. */
const nearEnd = new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && loadFeed(), { rootMargin: '900px' });

function remember(post: Post) {
  state.seenPosts.add(post.id);
  state.postsById.set(post.id, post);
}

export function startFeed() {
  const hour = new Date().getHours();
  put($('#hello') as HTMLElement, html`${hour < 12 ? 'Bom dia' : hour < 18 ? 'Boa tarde' : 'Boa noite'},`);
  startCities(() => loadFeed(true));

  $('#btn-more')?.addEventListener('click', () => loadFeed());
  $('#feed')?.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('[data-do="reload-feed"]')) void loadFeed(!state.seenPosts.size);
  });
  document.addEventListener('click', ({ target }) => {
    const tag = (target as Element).closest<HTMLElement>('[data-tag]')?.dataset.tag;
    if (tag) avisoRapido(`A busca por #${tag} chega em breve.`);
  });
}
