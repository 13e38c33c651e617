import { eq } from 'drizzle-orm';
import { groups } from '../conversations/schema';
import { db } from '../core/db';
import { person } from '../demo/people';
import { neighborhoodChannel, roomChannel } from './channels';
import { addRoomMember, slugOf } from './rooms';
import { groupRadios, radioFavorites, radioNeighborhoods, radioRooms } from './schema';

const NEIGHBORHOODS = [
  ['recife-pe', 'Boa Vista', 'marina'],
  ['recife-pe', 'Casa Amarela', 'silvia'],
  ['recife-pe', 'Boa Viagem', 'silvia'],
  ['olinda-pe', 'Carmo', 'marina'],
] as const;

/** Channels, a room, a group's radio and favourites. Nobody in the town speaks by themselves. */
export function fillDemo() {
  for (const [city, name, creator] of NEIGHBORHOODS)
    db.insert(radioNeighborhoods)
      .values({ city, name, slug: slugOf(name), creator_sub: person(creator).id })
      .run();

  const room = db
    .insert(radioRooms)
    .values({ name: 'Pedal de quinta', owner_sub: person('marina').id })
    .returning()
    .get();
  for (const handle of ['marina', 'caio']) addRoomMember(room.id, person(handle).id);

  const group = db.select().from(groups).where(eq(groups.tipo, 'privada')).orderBy(groups.id).get();
  if (group) db.insert(groupRadios).values({ group_id: group.id }).run();

  const followed = [
    'cidade:recife-pe',
    neighborhoodChannel({ city: 'recife-pe', slug: 'boa-vista', name: '' }).chave,
    roomChannel(room).chave,
  ];
  for (const handle of ['marina', 'caio'])
    db.insert(radioFavorites)
      .values(followed.map((channel, order) => ({ account_sub: person(handle).id, channel, created_at: Date.now() + order })))
      .run();
}
