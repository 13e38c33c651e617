import type { GrupoResumo } from '../client/feed/post';
import { type Account, accounts } from './accounts';
import { isApart } from './people';
import { isOnline } from './presence';
import { Collection } from './store';

/** A place where many people talk: an open room, or a private group that only its members read. */
export interface Group {
  id: number;
  tipo: 'publica' | 'privada';
  name: string;
  about: string;
  /** A slug, or "todas" for the whole country. */
  city: string;
  /** What it is about: keys of the lists that people choose from. */
  tema: string;
  kind: string;
  owner_sub: string;
  /** The accounts that belong to it, the owner among them. */
  members: string[];
  /** Whether the members of a private group can talk to each other in its voice room. */
  voice?: boolean;
  created_at: number;
}

export interface GroupMessage {
  id: number;
  group_id: number;
  sender_sub: string;
  body: string;
  created_at: number;
}

export const groups = new Collection<Group>('groups');
export const groupMessages = new Collection<GroupMessage>('group-messages');

const WEEK = 7 * 24 * 3_600_000;

/** The groups of a city ("todas": of the whole country) where most is going on, as one viewer may see them. */
export function busyGroups(viewer: Account | undefined, city: string, count: number): GrupoResumo[] {
  return groups
    .filter(({ tipo, members }) => tipo === 'publica' || (!!viewer && members.includes(viewer.id)))
    .filter((group) => city === 'todas' || group.city === city)
    .map((group) => summaryFor(viewer, group))
    .sort((a, b) => b.online - a.online || b.mensagens - a.mensagens)
    .slice(0, count);
}

function summaryFor(viewer: Account | undefined, { id, name, tipo, members }: Group): GrupoResumo {
  const messages = groupMessages.filter(({ group_id, sender_sub }) => group_id === id && !isApart(viewer?.id, sender_sub));
  const last = tipo === 'publica' ? messages.at(-1) : undefined;
  return {
    id,
    nome: name,
    online: members.filter(isOnline).length,
    membros: members.length,
    mensagens: messages.filter(({ created_at }) => created_at > Date.now() - WEEK).length,
    previa: last?.body ?? '',
    autor: accounts.get(last?.sender_sub ?? '')?.name ?? '',
  };
}
