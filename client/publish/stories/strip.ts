import { $ } from '../../shell/dom/query';
import { midiaUrl } from '../../shell/format';
import { html } from '../../shell/html';
import { api } from '../../shell/request';
import { state } from '../../shell/state';
import { gerarAvatar } from '../../shell/ui/avatar';
import type { StoryGroup } from '../records';
import { atualizarMinhaFotoVovovo } from './my-photos-card';
import { redraw } from './redraw';
import { stillOf, stories } from './state';

/** Grows with each request: a late answer knows that it is late. */
let asked = 0;

const strip = () => $('#stories-strip') as HTMLElement;

/** Whether somebody is looking at a story. The list waits until they have finished: closing the viewer loads it again. */
const isWatching = () => !!$('#story-viewer[open]');

/** Loads what people show above the feed, and draws it. */
export async function loadStories() {
  const mine = ++asked;
  if (isWatching()) return;
  const reply = await api<{ stories?: StoryGroup[] }>(`/api/stories?city=${encodeURIComponent(state.city)}`).catch(() => null);
  if (mine !== asked || isWatching()) return;
  stories.groups = (reply?.stories ?? []).sort(inOrder);
  renderStories();
  if (reply) stories.myPhotos = stories.groups.find(({ isMe }) => isMe)?.items ?? [];
  atualizarMinhaFotoVovovo();
}

/** Oneself, then the chosen city, then the newest. */
function inOrder(one: StoryGroup, other: StoryGroup) {
  const isNear = ({ items }: StoryGroup) => Number(state.city !== 'todas' && items[0]?.city === state.city);
  const age = ({ items }: StoryGroup) => items[0]?.created_at ?? 0;
  return Number(other.isMe) - Number(one.isMe) || isNear(other) - isNear(one) || age(other) - age(one);
}

const isNew = ({ isMe, items }: StoryGroup) => !isMe && items.some(({ id, seen }) => !seen && !stories.seen.has(id));

const pictureOf = ({ items, author_picture, author_name }: StoryGroup) => {
  const picture = items[0] ? stillOf(items[0]) : author_picture;
  if (!picture) return gerarAvatar(author_name || 'Você');
  return /^(https?:|data:|\/)/.test(picture) ? picture : midiaUrl(picture);
};

/** The first name of somebody. */
export const firstName = (name: string) => name.trim().split(/\s+/)[0] || 'Alguém';

const card = (group: StoryGroup, position: number) => {
  const { isMe, isVovovo, author_name, vovovoAge, vovovoVerified } = group;
  const count = Math.min(4, group.items.length);
  return html`
    <button class="story ${isNew(group) && 'new'}" value="${position}" aria-label="Ver foto de ${isMe ? 'você' : author_name} no Vovovo">
      <img src="${pictureOf(group)}" alt="" width="72" height="88" data-name="${author_name}">
      ${isVovovo && html`<span class="mark" title="No Vovovo">${vovovoVerified ? '✓' : '💘'}</span>`}
      ${count > 1 && html`<span class="many">${count}</span>`}
      <span class="caption"><bdi>${isMe ? 'Você' : firstName(author_name)}</bdi>${vovovoAge && `, ${vovovoAge}`}</span>
    </button>`;
};

const invitation = html`
  <a class="card invitation" href="/vovovo">
    <span aria-hidden="true">💘</span><b class="name">Vovovo na Zazur</b><span class="meta">Adicione sua foto no Vovovo para aparecer aqui</span>
  </a>`;

export function renderStories() {
  const { groups } = stories;
  strip().ariaBusy = 'false';
  redraw(
    strip(),
    groups.length ? html`${groups.map((group, i) => (!group.isMe || group.items.length > 0) && card(group, i))}` : invitation,
  );
}

const EVERY = 45_000;

/** Keeps the strip fresh while somebody looks at the feed. */
export function startRefresh() {
  window.setInterval(() => {
    if (state.view === 'plaza' && !document.hidden && !isWatching()) void loadStories();
  }, EVERY);
}
