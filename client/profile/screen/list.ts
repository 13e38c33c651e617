import { bindPolls, renderPost } from '../../feed';
import type { Post } from '../../feed/records';
import { releasePictures } from '../../shell/dom/pictures';
import { $, must } from '../../shell/dom/query';
import { element, html, type Markup, put } from '../../shell/html';
import { latest } from '../../shell/net/latest';
import { get } from '../../shell/request';
import { navigateTo } from '../../shell/router';
import { withBusyButton } from '../../shell/ui/busy-button';
import { icon } from '../../shell/ui/icon';
import { emptyBlock } from '../../shell/ui/list';
import { retryBlock } from '../../shell/ui/retry';
import type { CommentsPage, PostsPage } from '../records';
import { renderComentarioPerfil } from './comment-card';
import { perfil, type Tab } from './state';
import { view } from './view';

const PAGE_SIZE = 20;

interface TabContent {
  path: string;
  failure: string;
  /** What an empty list says: on one's own profile, and on another's. */
  empty: { own: Markup; other?: Markup };
}

const nothing = (symbol: string, title: string, text: string, button?: Markup) =>
  html`${icon(symbol)}<b class="name">${title}</b><p class="meta">${text}</p>${button}`;

const TABS: Record<Tab, TabContent> = {
  posts: {
    path: '/api/profile/posts',
    failure: 'Não foi possível carregar os posts.',
    empty: {
      own: nothing(
        'zap',
        'Seu perfil começa no primeiro post',
        'Conte algo para a sua cidade, tire uma foto ou avise a vizinhança.',
        html`<button class="btn" data-first-post>Criar primeiro post</button>`,
      ),
      other: nothing('zap', 'Nenhum post por aqui ainda', 'Quando essa pessoa publicar na Zazur, aparece aqui.'),
    },
  },
  reposts: {
    path: '/api/profile/posts?tab=reposts',
    failure: 'Não foi possível carregar os compartilhamentos.',
    empty: {
      own: nothing(
        'repeat-2',
        'Você ainda não compartilhou nada',
        'No feed, toque em Compartilhar e escolha “Compartilhar no meu perfil” para repostar — a autoria original vai junto.',
      ),
      other: nothing(
        'repeat-2',
        'Nenhum compartilhamento por aqui',
        'Quando essa pessoa repostar algo da Zazur, aparece aqui com a origem.',
      ),
    },
  },
  comments: {
    path: '/api/profile/comments',
    failure: 'Não foi possível carregar os comentários.',
    empty: {
      own: nothing(
        'message-circle',
        'Você ainda não comentou nada',
        'Comentários que você escreve nas publicações (e ao compartilhar) ficam reunidos aqui.',
      ),
      other: nothing('message-circle', 'Nenhum comentário por aqui', 'Quando essa pessoa comentar numa publicação, aparece aqui.'),
    },
  },
  saved: {
    path: '/api/saved',
    failure: 'Não foi possível carregar os salvos.',
    empty: {
      own: nothing('bookmark', 'Nada salvo ainda', 'Toque em “Salvar” num post de outra pessoa para guardar aqui — só você vê esta lista.'),
    },
  },
};

const box = must('#profile-posts', view);
const newList = () => box.appendChild(document.createElement('section'));
/** The cards on screen. */
export let list = newList();
const moreButton = must<HTMLButtonElement>('#btn-more-profile', view);

/** The route's signal: all requests end when the view is left. */
let routeSignal: AbortSignal | undefined;
/** Ends the requests of the list before. */
const nextList = latest();
let listSignal = nextList();

moreButton.addEventListener('click', () => void withBusyButton(moreButton, () => loadPage()));
new IntersectionObserver((entries) => entries.at(-1)?.isIntersecting && moreButton.click(), { rootMargin: '600px' }).observe(moreButton);
box.addEventListener('click', async ({ target }) => {
  if (!(target as Element).closest('[data-first-post]')) return;
  await navigateTo('/');
  requestAnimationFrame(() => must('#composer-text').focus());
});

window.loadProfilePosts = (reset) => perfil.data?.isMe && carregarAbaPerfil(reset);

/** Loads a page of the chosen tab: the next one, or with `reset` the first. */
export async function carregarAbaPerfil(reset: boolean) {
  if (reset) startList(html`<p class="loading">Carregando…</p>`);
  await loadPage();
}

/** Empties the list. What was still on its way to it is dropped. */
export function startList(content: Markup, signal = routeSignal) {
  routeSignal = signal;
  listSignal = nextList(signal);
  releasePictures(list);
  put(list, content);
  offerMore(null);
}

/** Asks for the next page of the chosen tab. The first one can be on its way while the header still loads. */
export function requestPage() {
  const { tab, sub, cursor } = perfil;
  const { path } = TABS[tab];
  const query = new URLSearchParams({ sub, limit: String(PAGE_SIZE), ...(cursor && { cursor }) });
  const reply = get<PostsPage | CommentsPage>(`${path}${path.includes('?') ? '&' : '?'}${query}`, { signal: listSignal });
  reply.catch(() => {}); // nobody takes it if the header fails
  return { tab, reply };
}

export async function loadPage(request = requestPage()) {
  const signal = listSignal;
  const { tab } = perfil;
  try {
    const page = await (request.tab === tab ? request : requestPage()).reply;
    $(':scope > :is(.loading, .retry)', list)?.remove();
    addCards(page);
    offerMore(page.nextCursor);
  } catch (error) {
    if (signal.aborted) return;
    console.warn('[vorale]', error);
    // What has been read stays, and the failure stands at its end.
    $('.loading', list)?.remove();
    moreButton.hidden = true;
    if (!$('.retry', list)) list.append(retryBlock(TABS[tab].failure, () => loadPage()));
  }
}

function addCards(page: PostsPage | CommentsPage) {
  const isFirst = !perfil.cursor;
  if ('items' in page) list.append(...page.items.map(renderComentarioPerfil));
  else
    for (const card of postCards(page.posts, isFirst)) {
      list.append(card);
      bindPolls(card);
    }
  if (!isFirst || list.hasChildNodes()) return;
  const { own, other = own } = TABS[perfil.tab].empty;
  put(list, emptyBlock(perfil.data?.isMe ? own : other));
}

/** The pinned post comes first and stands nowhere else. */
function postCards(posts: Post[], isFirst: boolean) {
  const pinned = perfil.tab === 'posts' ? perfil.data?.pinnedPost : null;
  const cards = posts.filter(({ id }) => id !== pinned?.id).map(renderPost);
  if (!pinned || !isFirst || !posts.length) return cards;
  const first = renderPost(pinned);
  first.classList.add('post-pinned');
  first.prepend(element(html`<p class="meta">📌 Fixado no perfil</p>`));
  return [first, ...cards];
}

function offerMore(cursor: string | null) {
  perfil.cursor = cursor;
  moreButton.hidden = !cursor;
}

/**
 * Puts the list aside for whoever returns to it. It stays on the page, hidden, so that each card remembers its height and is
 * reached by what happens to its post.
 */
export function keepList() {
  const kept = list;
  const { tab, cursor } = perfil;
  kept.hidden = true;
  list = newList();
  return {
    restore(signal: AbortSignal) {
      list.remove();
      list = kept;
      list.hidden = false;
      routeSignal = signal;
      listSignal = nextList(signal);
      perfil.tab = tab;
      offerMore(cursor);
    },
    drop() {
      releasePictures(kept);
      kept.remove();
    },
  };
}
