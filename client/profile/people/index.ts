import type { Person } from '../../feed/records';
import { must } from '../../shell/dom/query';
import { fmtTime } from '../../shell/format';
import { html } from '../../shell/html';
import { get } from '../../shell/request';
import { openSheet } from '../../shell/sheet';
import { avatar, profileUrl } from '../../shell/ui/avatar';
import { showList } from '../../shell/ui/list';
import { personRow } from '../person-row';
import type { Visitor } from '../records';

const LISTS = {
  followers: { title: 'Seguidores', empty: 'Ninguém segue este perfil ainda.' },
  following: { title: 'Seguindo', empty: 'Este perfil ainda não segue ninguém.' },
  visitors: { title: 'Quem visitou seu perfil', empty: 'Ninguém visitou seu perfil ainda.' },
};

export type PeopleList = keyof typeof LISTS;

interface PeoplePage {
  people?: Person[];
  visitors?: Visitor[];
  nextCursor?: string | null;
}

/** Shows over the page who follows somebody, whom they follow, or who visited one's own profile. */
export function abrirModalPessoas(kind: PeopleList, sub: string) {
  const { title, empty } = LISTS[kind];
  const path = kind === 'visitors' ? '/api/profile/visitors' : `/api/users/${encodeURIComponent(sub)}/${kind}`;
  const sheet = openSheet(title, html`<div id="people-modal-body"></div>`);
  const closed = new AbortController();
  sheet.addEventListener('close', () => closed.abort());
  return showList<Person | Visitor>(must('#people-modal-body', sheet), {
    async load(signal, cursor) {
      const query = new URLSearchParams({ limit: '50', ...(cursor && { cursor }) });
      const { people, visitors = [], nextCursor } = await get<PeoplePage>(`${path}?${query}`, { signal });
      return { items: people ?? visitors, next: nextCursor };
    },
    row: (person) => ('viewed_at' in person ? visitorRow(person) : personRow(person)),
    empty,
    signal: closed.signal,
  });
}

const visitorRow = ({ sub, name, picture, viewed_at }: Visitor) => html`
  <a class="row" href="${profileUrl(sub)}">
    ${avatar(name, picture)}<span class="grow"><span class="name cut"><bdi>${name}</bdi></span></span><span class="meta">${fmtTime(viewed_at)}</span>
  </a>`;
