import { DAY_MS, MINUTE_MS } from '../../../common/time';
import { recountWeekMessages } from '../../../server/conversations/rooms/lists';
import { calls, conversations, groupMembers, groupMessages, groups, messages, participants } from '../../../server/conversations/schema';
import { type Call, type Fill, insertRows, type Town } from '../town';

const CONVERSATIONS_STARTED_EACH = 5;
/** Enough to fill the list of rooms in the small town. */
const NATIONAL_ROOMS = 60;
const TOPICS = ['Futebol', 'Receitas', 'Vizinhos', 'Música', 'Pedal', 'Livros', 'Trilhas', 'Feira', 'Cinema', 'Jardim'];
const BODY = 'Combinado, a gente se vê lá às sete.';

export const fill: Fill = (town) => [...fillConversations(town), ...fillRooms(town)];

function fillConversations({ scale, people }: Town): Call[] {
  const subAt = (index: number) => people[index % people.length]?.id ?? '';
  // Everybody started one with each of the next five. The first is that of `me`.
  const count = people.length * CONVERSATIONS_STARTED_EACH;
  const sideOf = (index: number, side: number) => {
    const starter = Math.floor(index / CONVERSATIONS_STARTED_EACH);
    return subAt(side % 2 ? starter + 1 + (index % CONVERSATIONS_STARTED_EACH) : starter);
  };
  insertRows(conversations, count, (index) => ({ id: index + 1, starter_sub: sideOf(index, 0), addressee_sub: sideOf(index, 1) }));

  // A tenth of all messages are in the first conversation: its length must not matter.
  const total = 3000 * scale;
  insertRows(messages, total, (index) => {
    const conversation = index % 10 ? (index * 7 + Math.floor(index / count)) % count : 0;
    const created_at = Date.now() - (total - index) * 1000;
    return {
      conversation_id: conversation + 1,
      sender_sub: sideOf(conversation, index >> 2),
      body: BODY,
      client_key: `key-${index}`,
      created_at,
    };
  });
  insertRows(participants, count * 2, (index) => ({
    conversation_id: (index >> 1) + 1,
    account_sub: sideOf(index >> 1, index),
    peer_sub: sideOf(index >> 1, index + 1),
    last_read_id: total,
    read_at: Date.now(),
  }));
  insertRows(calls, count * 2, (index) => {
    const created_at = Date.now() - (index % 2 ? DAY_MS : 30 * DAY_MS);
    const parties = { conversation_id: (index >> 1) + 1, caller_sub: sideOf(index >> 1, 0), callee_sub: sideOf(index >> 1, 1) };
    const seen = { caller_seen: true, callee_seen: index % 10 > 1 };
    return {
      id: `call-${index}`,
      ...parties,
      ...seen,
      state: 'perdida' as const,
      created_at,
      rings_until: created_at,
      ended_at: created_at,
    };
  });

  return [
    { name: 'conversations: list', path: '/api/conversations', everyMs: 5000 },
    { name: 'conversations: open', path: '/api/conversations/1/messages' },
    { name: 'conversations: read back', path: `/api/conversations/1/messages?cursor=${total / 2}` },
    { name: 'conversations: poll', path: `/api/conversations/1/messages?after=${total}` },
    { name: 'conversations: send', path: '/api/conversations/1/messages', body: { body: BODY } },
    { name: 'conversations: contacts', path: '/api/dm/contacts' },
    { name: 'conversations: contact search', path: '/api/dm/contacts?q=pessoa' },
    { name: 'conversations: call poll', path: '/api/voz/poll?desde=0', everyMs: 1400 },
    { name: 'conversations: missed calls', path: '/api/voz/pendentes', everyMs: 15_000 },
    { name: 'conversations: call history', path: '/api/voz/historico?conv=1' },
  ];
}

function fillRooms({ scale, people, me, pick, random }: Town): Call[] {
  const count = NATIONAL_ROOMS + 20 * scale;
  // The first two belong to `me`: the town's largest room, and a private group in which much is written.
  insertRows(groups, count, (index) => ({
    id: index + 1,
    tipo: index === 1 || (index > NATIONAL_ROOMS && index % 4 === 1) ? ('privada' as const) : ('publica' as const),
    name: `${pick(TOPICS)} ${index}`,
    about: 'Conversa boa, todos os dias.',
    city: index <= NATIONAL_ROOMS ? 'todas' : pick(people).city,
    tema: 'geral',
    kind: 'topico',
    active_at: Date.now() - Math.round(random() * DAY_MS),
  }));
  const others = people.slice(1);
  insertRows(groupMembers, count, (index) => ({
    group_id: index + 1,
    account_sub: (index < 2 ? me : pick(others)).id,
    role: 'dono' as const,
  }));
  const anyRoom = (index: number) => (index % 5 ? 3 + Math.floor(random() * (count - 2)) : 1);
  insertRows(groupMembers, people.length * 5, (index) => ({ group_id: anyRoom(index), account_sub: pick(others).id }));
  const total = 1000 * scale;
  insertRows(groupMessages, total, (index) => ({
    group_id: index % 10 ? anyRoom(index) : 2,
    author_sub: pick(people).id,
    body: BODY,
    created_at: Date.now() - Math.round(((total - index) * 40 * MINUTE_MS) / scale),
  }));
  recountWeekMessages();

  return [
    { name: 'conversations: rooms of a city', path: `/api/groups?tipo=publica&city=${me.city}` },
    { name: 'conversations: all rooms, as a guest', path: '/api/groups?tipo=publica&city=todas', guest: true },
    { name: 'conversations: own groups', path: '/api/groups?tipo=privada&meus=1' },
    { name: 'conversations: room search', path: '/api/search?tipo=grupos&q=conversa' },
    { name: 'conversations: room page', path: '/api/groups/1' },
    { name: 'conversations: room messages', path: '/api/groups/1/messages' },
    { name: 'conversations: room poll', path: `/api/groups/1/messages?after=${total}` },
    { name: 'conversations: send to a group', path: '/api/groups/2/messages', body: { body: BODY } },
  ];
}
