import { and, desc, eq } from 'drizzle-orm';
import { Hono } from 'hono';
import type { CanaisRadio } from '../../client/radio/records';
import { member, requireUser } from '../accounts/access';
import { blockedSubs } from '../accounts/blocks';
import { groupMembers, groups } from '../conversations/schema';
import { db } from '../core/db';
import {
  type Channel,
  cityChannels,
  groupChannel,
  helpChannels,
  nationalChannel,
  neighborhoodChannel,
  roomChannel,
  stateChannels,
} from './channels';
import { listFavorites } from './favorites';
import { groupRadios, radioNeighborhoods, radioRoomMembers, radioRooms } from './schema';
import { withStatus } from './state';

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

export const directoryRoutes = new Hono().get('/api/radio/canais', member, (c) => {
  const { id, badge } = requireUser(c);
  const hidden = blockedSubs(id);
  const list = (channels: Channel[]) => channels.map((channel) => withStatus(hidden, channel));
  const ownGroups = groupsOf(id);
  return c.json<CanaisRadio>({
    nacional: withStatus(hidden, nationalChannel),
    estados: list(stateChannels),
    cidades: list(cityChannels),
    bairros: list(db.select().from(radioNeighborhoods).orderBy(radioNeighborhoods.name).all().map(neighborhoodChannel)),
    socorro: list(helpChannels),
    favoritos: listFavorites(id),
    salas: roomsOf(id).map((room) => ({ ...withStatus(hidden, roomChannel(room)), dono: room.owner === id })),
    privadas: list(ownGroups.filter(({ radio }) => radio).map(groupChannel)),
    grupos: ownGroups.filter(({ radio }) => !radio).map((group) => ({ id: group.id, nome: group.name })),
    selo: { ativo: badge === 'azul' },
  });
});
