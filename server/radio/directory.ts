import { and, desc, eq, inArray, not, or, type SQL, sql } from 'drizzle-orm';
import { Hono } from 'hono';
import type { CanaisRadio } from '../../client/radio/records';
import { member, requireUser } from '../accounts/access';
import { hasPaidBadge } from '../accounts/badges';
import { blockedSubs } from '../accounts/blocks';
import { cities } from '../accounts/cities';
import { groupMembers, groups } from '../conversations/schema';
import { db } from '../core/db';
import {
  type Channel,
  cityChannels,
  findChannel,
  groupChannel,
  helpChannels,
  isOpenTo,
  nationalChannel,
  neighborhoodChannel,
  roomChannel,
  stateChannels,
} from './channels';
import { listFavorites } from './favorites';
import { occupiedChannels } from './on-air';
import { slugOf } from './rooms';
import { groupRadios, radioNeighborhoods, radioRoomMembers, radioRooms } from './schema';
import { withStatus } from './state';

/** The rest is found by what people type. */
const MAX_NEIGHBORHOODS = 100;

/** The private groups of a member, with whether they have a radio. */
const groupsOf = (sub: string) =>
  db
    .select({ id: groups.id, name: groups.name, radio: groupRadios.group_id })
    .from(groupMembers)
    .innerJoin(groups, and(eq(groups.id, groupMembers.group_id), eq(groups.tipo, 'privada')))
    .leftJoin(groupRadios, eq(groupRadios.group_id, groups.id))
    .where(eq(groupMembers.account_sub, sub))
    .orderBy(groups.name)
    .all();

const roomsOf = (sub: string) =>
  db
    .select({ id: radioRooms.id, name: radioRooms.name, owner: radioRooms.owner_sub })
    .from(radioRoomMembers)
    .innerJoin(radioRooms, eq(radioRooms.id, radioRoomMembers.room_id))
    .where(eq(radioRoomMembers.account_sub, sub))
    .orderBy(desc(radioRooms.id))
    .all();

/** By the name or the city. São Paulo alone has hundreds, which nobody needs all at once. */
function isNeighborhoodLike(slug: string) {
  const places = cities.flatMap((city) => (slugOf(city.name).includes(slug) ? city.slug : []));
  return or(sql`instr(${radioNeighborhoods.slug}, ${slug})`, inArray(radioNeighborhoods.city, places)) as SQL;
}

/** Those of the member's own city, what was typed, those with somebody in them wherever they are, and as many others as there is room for. */
function neighborhoodsFor(city: string, typed: string): Channel[] {
  const isOwn = eq(radioNeighborhoods.city, city);
  const select = (condition: SQL, limit: number) =>
    db.select().from(radioNeighborhoods).where(condition).orderBy(radioNeighborhoods.city, radioNeighborhoods.slug).limit(limit).all();
  const own = select(isOwn, MAX_NEIGHBORHOODS);
  const found = slugOf(typed) ? select(isNeighborhoodLike(slugOf(typed)), MAX_NEIGHBORHOODS) : [];
  const listed = [...own, ...select(not(isOwn), MAX_NEIGHBORHOODS - own.length), ...found].map(neighborhoodChannel);
  const occupied = occupiedChannels().flatMap((key) => (key.startsWith('bairro:') && findChannel(key)) || []);
  return [...new Map([...listed, ...occupied].map((channel) => [channel.chave, channel])).values()];
}

export const directoryRoutes = new Hono().get('/api/radio/canais', member, (c) => {
  const { id, badge, city } = requireUser(c);
  const hidden = blockedSubs(id);
  const list = (channels: Channel[]) => channels.filter(({ chave }) => isOpenTo(chave, id)).map((one) => withStatus(hidden, one));
  const ownGroups = groupsOf(id);
  return c.json<CanaisRadio>({
    nacional: withStatus(hidden, nationalChannel),
    estados: list(stateChannels),
    cidades: list(cityChannels),
    bairros: list(neighborhoodsFor(city, c.req.query('busca') ?? '')),
    socorro: list(helpChannels),
    favoritos: listFavorites(id),
    salas: roomsOf(id).flatMap((room) => list([roomChannel(room)]).map((channel) => ({ ...channel, dono: room.owner === id }))),
    privadas: list(ownGroups.filter(({ radio }) => radio).map(groupChannel)),
    grupos: ownGroups.filter(({ radio }) => !radio).map((group) => ({ id: group.id, nome: group.name })),
    selo: { ativo: hasPaidBadge({ badge }) },
  });
});
