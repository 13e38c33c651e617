import { Hono } from 'hono';
import type { Candidate, GrupoDetalhe, Group as ListedGroup } from '../../../client/conversations/records';
import type { GrupoResumo } from '../../../client/feed/records';
import { type REGIOES, ROTULO_TIPO, TEMAS_SALA } from '../../../common/rooms';
import { type Account, accounts, currentUser, requireUser } from '../../accounts/accounts';
import { cityOf, shownIn } from '../../accounts/cities';
import { isBlockedPair } from '../../accounts/people';
import { fields, flag, oneOf, Refusal, text } from '../../core/fields';
import { belongingTo, Collection } from '../../core/store';
import { countIn } from './presence';
import { rememberBrowser } from './visitors';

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
  /** The accounts that belong to it, the owner among them. In an open room: who has spoken under their own name. */
  members: string[];
  /** Members who run the group beside its owner. */
  admins?: string[];
  /** Whether the members of a private group can talk to each other in its voice room. */
  voice?: boolean;
  created_at: number;
}

export interface GroupMessage {
  id: number;
  group_id: number;
  /** An account, or "guest:" and the id of a visitor, whose account is not kept. */
  sender_sub: string;
  /** What a visitor is called. */
  nickname?: string;
  body: string;
  reply_to?: number;
  created_at: number;
  /** The name of the write that brought it: the page that sent it knows it again. */
  key?: string;
}

/** Somebody who may become a member of a private group. */
interface Applicant {
  id: number;
  group_id: number;
  sub: string;
  /** None where they have asked by themselves. */
  invited_by: string | null;
}

export const groups = new Collection<Group>('groups');
export const groupMessages = new Collection<GroupMessage>('group-messages');
export const applicants = new Collection<Applicant>('group-applicants');

/** What was said in a group, the oldest first. */
export const talkOf = belongingTo(groupMessages, ({ group_id }) => group_id);

export const isMember = ({ members }: Group, viewer: Account | undefined) => !!viewer && members.includes(viewer.id);
export const isOwner = ({ owner_sub }: Group, viewer: Account | undefined) => owner_sub === viewer?.id;
export const mayModerate = (group: Group, viewer: Account | undefined) =>
  isOwner(group, viewer) || (isMember(group, viewer) && !!group.admins?.includes(viewer?.id ?? ''));

/** Everybody reads an open room; a private group only its members. */
export const mayRead = (group: Group, viewer: Account | undefined) => group.tipo === 'publica' || isMember(group, viewer);

export function groupOr404(id: string) {
  const group = groups.get(Number(id));
  if (!group) throw new Refusal(404, 'Sala não encontrada.');
  return group;
}

const WEEK = 7 * 24 * 3_600_000;

/** The groups of a city ("todas": of the whole country) where most is going on, as one viewer may see them. */
export function busyGroups(viewer: Account | undefined, city: string, count: number): GrupoResumo[] {
  return groups
    .filter((group) => mayRead(group, viewer) && (city === 'todas' || group.city === city))
    .map((group) => summaryFor(viewer, group))
    .sort((a, b) => b.online - a.online || b.mensagens - a.mensagens)
    .slice(0, count);
}

function summaryFor(viewer: Account | undefined, group: Group): GrupoResumo {
  const last = group.tipo === 'publica' ? lastSeenBy(viewer, group) : undefined;
  const lately = talkOf(group.id).filter(({ created_at }) => created_at > Date.now() - WEEK);
  return {
    id: group.id,
    nome: group.name,
    online: countIn(group.id),
    membros: group.members.length,
    mensagens: lately.filter(({ sender_sub }) => !isBlockedPair(viewer?.id, sender_sub)).length,
    previa: last?.body ?? '',
    autor: last?.nickname ?? accounts.get(last?.sender_sub ?? '')?.name ?? '',
  };
}

const lastSeenBy = (viewer: Account | undefined, { id }: Group) =>
  talkOf(id).findLast(({ sender_sub }) => !isBlockedPair(viewer?.id, sender_sub));

function listed(viewer: Account | undefined, group: Group): ListedGroup {
  const { id, name, about, city, tipo, tema, kind, members } = group;
  const last = mayRead(group, viewer) ? lastSeenBy(viewer, group) : undefined;
  return { id, name, about, city, tipo, tema, kind, online: countIn(id), members: members.length, last_message: last?.body ?? '' };
}

const STATES: Record<(typeof REGIOES)[number], string> = {
  Sudeste: 'SP RJ MG ES',
  Sul: 'PR SC RS',
  Nordeste: 'BA SE AL PE PB RN CE PI MA',
  'Centro-Oeste': 'MT MS GO DF',
  Norte: 'AM PA AC RO RR AP TO',
};

/** Whether a group belongs to a region; one for the whole country belongs to each. */
const isInRegion = ({ city }: Group, region: string) =>
  city === 'todas' || !!new Map(Object.entries(STATES)).get(region)?.includes(cityOf(city)?.uf ?? '-');

const lastWord = ({ id, created_at }: Group) => talkOf(id).at(-1)?.created_at ?? created_at;

const words = <W extends string>(list: Record<W, string>) => Object.keys(list) as [W, ...W[]];

const candidate = ({ sub }: Applicant): Candidate => ({
  sub,
  name: accounts.get(sub)?.name ?? '',
  username: accounts.get(sub)?.username ?? '',
});

/** Whom somebody gets to see in a private group: people who blocked each other only where one of them runs it. */
function membersFor(viewer: Account | undefined, group: Group): GrupoDetalhe['members'] {
  if (group.tipo === 'publica' || !isMember(group, viewer)) return [];
  return group.members
    .filter((sub) => mayModerate(group, viewer) || !isBlockedPair(viewer?.id, sub))
    .map((sub) => ({
      sub,
      name: accounts.get(sub)?.name ?? '',
      role: sub === group.owner_sub ? 'dono' : group.admins?.includes(sub) ? 'admin' : 'membro',
    }));
}

export const groupRoutes = new Hono()
  /** Open rooms for everybody, private groups for their members. */
  .get('/api/groups', (c) => {
    const viewer = currentUser(c);
    const { tipo, city, tema, meus, region } = c.req.query();
    const found = groups.filter(
      (group) =>
        (meus ? isMember(group, viewer) : mayRead(group, viewer)) &&
        (!tipo || group.tipo === tipo) &&
        shownIn(city, group.city) &&
        (!tema || group.tema === tema) &&
        (!region || isInRegion(group, region)),
    );
    found.sort((one, other) => countIn(other.id) - countIn(one.id) || lastWord(other) - lastWord(one));
    return c.json({ groups: found.map((group) => listed(viewer, group)) });
  })

  .post('/api/groups', async (c) => {
    const me = requireUser(c);
    const { name, city, voz, ...wanted } = await fields(c, {
      name: text(60, 'O nome'),
      about: text(400, 'A descrição'),
      city: text(60),
      kind: oneOf(...words(ROTULO_TIPO)),
      tema: oneOf(...words(TEMAS_SALA)),
      tipo: oneOf('publica', 'privada'),
      voz: flag,
    });
    const isPrivate = wanted.tipo === 'privada';
    if (name.length < 3) throw new Refusal(400, 'Dê um nome (mín. 3 letras).');
    if (isPrivate && me.badge !== 'azul') throw new Refusal(403, 'Grupos privados são para quem tem o selo verificado.');
    const { id } = groups.add({
      ...wanted,
      name,
      city: cityOf(city)?.slug ?? 'todas',
      owner_sub: me.id,
      members: [me.id],
      voice: isPrivate && voz,
      created_at: Date.now(),
    });
    return c.json({ ok: true, id });
  })

  .get('/api/groups/:id{[0-9]+}', (c) => {
    const viewer = currentUser(c);
    const group = groupOr404(c.req.param('id'));
    rememberBrowser(c); // before somebody speaks or is seen here
    const runs = mayModerate(group, viewer);
    const waiting = applicants.filter(({ group_id }) => group_id === group.id);
    return c.json<GrupoDetalhe>({
      group: listed(viewer, group),
      members: membersFor(viewer, group),
      online: countIn(group.id),
      viewerIsOwner: isOwner(group, viewer),
      viewerCanModerate: runs,
      isMember: isMember(group, viewer),
      meuStatus: waiting.some(({ sub, invited_by }) => sub === viewer?.id && !invited_by) ? 'pedido' : '',
      pedidos: runs ? waiting.filter(({ invited_by }) => !invited_by).map(candidate) : [],
      convites: runs ? waiting.filter(({ invited_by }) => invited_by).map(candidate) : [],
    });
  });
