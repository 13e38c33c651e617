import { radioFavorites, radioNeighborhoods, radioRoomMembers, radioRooms } from '../../../server/radio/schema';
import { type Fill, insertRows } from '../town';

export const fill: Fill = ({ scale, people, me, pick }) => {
  const count = 20 * scale;
  insertRows(radioNeighborhoods, count, (i) => ({ city: me.city, slug: `bairro-${i}`, name: `Bairro ${i}` }));
  insertRows(radioRooms, count, () => ({ name: 'Pedal de quinta', owner_sub: pick(people).id }));
  insertRows(radioRoomMembers, count, (i) => ({ room_id: i + 1, account_sub: (i < 5 ? me : pick(people)).id }));
  insertRows(radioFavorites, 5, (i) => ({ account_sub: me.id, channel: `sala:${i + 1}` }));
  return [
    { name: 'radio: directory', path: '/api/radio/canais', everyMs: 20_000 },
    { name: 'radio: enter a channel', path: '/api/radio/sinal', body: { acao: 'entrar', canal: 'br' } },
  ];
};
