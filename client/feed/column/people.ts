import { renderPersonRow } from '../../profile';
import { cityQuery } from '../../shell/city';
import { $ } from '../../shell/dom/query';
import { fmtCount } from '../../shell/format';
import { html, type Markup, put } from '../../shell/html';
import { api } from '../../shell/request';
import { state } from '../../shell/state';
import { gerarAvatar } from '../../shell/ui/avatar';
import type { Destaque, FeedPage, Person } from '../records';

const place = (id: string) => $(`#${id}`) as HTMLElement;

const personLink = ({ sub, name, picture }: Person, detail: Markup) => html`
  <a class="row" href="/perfil?u=${encodeURIComponent(sub)}">
    <span class="avatar"><img src="${picture || gerarAvatar(name)}" alt="" width="44" height="44" loading="lazy"></span>
    <span class="grow"><span class="name cut"><bdi>${name}</bdi></span><span class="meta">${detail}</span></span>
  </a>`;

const online = { asked: 0, drawn: '' };

/** Who has the app open now. Drawn only where somebody came or went, so that nobody loses the row they are about to tap. */
export async function loadOnline() {
  const mine = ++online.asked;
  const content = state.user ? await whoIsOnline() : html`<p class="meta">Entre para ver quem está online agora.</p>`;
  if (mine !== online.asked || content.text === online.drawn) return;
  online.drawn = content.text;
  put(place('online-list'), content);
}

async function whoIsOnline() {
  const reply = await api<{ online?: Person[]; total?: number }>(`/api/presence/online${cityQuery()}`).catch(() => null);
  const people = reply?.online ?? [];
  const total = reply?.total ?? 0;
  ($('#btn-column') as HTMLElement).textContent = total > 1 ? `${fmtCount(total)} pessoas por aqui agora` : 'Quem está por aqui';
  return people.length
    ? html`${people.slice(0, 8).map((person) => personLink(person, html`<span class="live" aria-hidden="true">●</span> online`))}`
    : html`<p class="meta">Ninguém online agora. Seja a primeira!</p>`;
}

let highlightsAsked = 0;

/** Who writes most in the city. */
export async function loadDestaques() {
  const mine = ++highlightsAsked;
  const reply = await api<{ destaques?: Destaque[] }>(`/api/destaques${cityQuery()}`).catch(() => null);
  if (mine !== highlightsAsked) return;
  const people = reply?.destaques ?? [];
  put(
    place('destaques-list'),
    people.length
      ? html`${people.slice(0, 5).map((person) => personLink(person, html`${person.posts} posts · ${person.comments} comentários`))}`
      : html`<p class="meta">Ainda não há destaques. Publique algo!</p>`,
  );
}

const suggestions = { asked: 0, drawn: '' };

/** People who published lately, those of the chosen city first. */
export async function loadSuggestions() {
  const mine = ++suggestions.asked;
  const { user } = state;
  const [feed, following] = await Promise.all([
    api<FeedPage>('/api/feed?limit=50').catch(() => null),
    user && api<{ people?: Person[] }>(`/api/users/${encodeURIComponent(user.sub)}/following`).catch(() => null),
  ]);
  if (mine !== suggestions.asked) return;
  const followed = new Set(following?.people?.map(({ sub }) => sub));
  const authors = new Map<string, { sub: string; name: string; picture: string | null; viewerFollows: boolean; near: boolean }>();
  for (const { author_sub: sub, author_name: name, author_picture: picture, city } of feed?.posts ?? []) {
    if (sub === user?.sub || authors.has(sub)) continue;
    authors.set(sub, { sub, name, picture, viewerFollows: followed.has(sub), near: city === state.city });
  }
  const people = [...authors.values()].sort((a, b) => Number(b.near) - Number(a.near)).slice(0, 5);
  // An answer that brings nothing new would only take back a tap on "Seguir" made while it was on its way.
  const content = JSON.stringify([user?.sub, people]);
  if (content === suggestions.drawn) return;
  suggestions.drawn = content;
  const list = place('suggested-people');
  if (people.length) list.replaceChildren(...people.map(renderPersonRow));
  else put(list, html`<p class="meta">Ainda não há pessoas para seguir — seja a primeira a publicar!</p>`);
}
