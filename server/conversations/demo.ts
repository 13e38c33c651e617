import { randomUUID } from 'node:crypto';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../common/time';
import { addFollow } from '../accounts/people';
import { db } from '../core/db';
import { keepNote } from '../demo/clips';
import { person } from '../demo/people';
import { keepScene } from '../demo/scenes';
import { mural } from '../demo/scenes/streets';
import { event } from '../feed/demo-content/texts/entry';
import { getMedia } from '../media/media';
import { talks } from './demo-content/conversations';
import { rooms } from './demo-content/rooms';
import { ensureConversation } from './messages/conversations';
import { insertMessage, markRead } from './messages/messages';
import { addMember } from './rooms/groups';
import { recountWeekMessages } from './rooms/lists';
import { insertGroupMessage } from './rooms/messages';
import { calls, groupApplicants, groups, meetupAnswers, meetups, visitors } from './schema';

export async function fillDemo() {
  fillRooms();
  await fillConversations();
  fillCalls();
}

const hoursAgo = (hours: number) => Math.round(Date.now() - hours * HOUR_MS);

/** Messages are inserted in the order of their times, as ids are expected to grow with time. */
const byTime = (one: { created_at: number }, other: { created_at: number }) => one.created_at - other.created_at;

function fillRooms() {
  const lines = rooms.flatMap((room) => {
    const group_id = openRoom(room);
    return room.talk.map((line, index) => {
      const [, answers, visitor, name = '', body = ''] = line.match(/^(> )?(~)?(.+?): (.+)$/s) ?? [];
      const author = visitor ? { visitor_id: addVisitor(`demo-${group_id}-${index}`), nickname: name } : { author_sub: person(name).id };
      const created_at = hoursAgo(room.quiet + 0.7 * (room.talk.length - 1 - index) ** 2); // talk comes in bursts
      return { answers, group_id, ...author, body, created_at };
    });
  });
  const lastIds = new Map<number, number>();
  for (const { answers, ...message } of lines.sort(byTime)) {
    const reply_to = answers ? lastIds.get(message.group_id) : undefined;
    lastIds.set(message.group_id, insertGroupMessage({ ...message, reply_to }));
  }
  recountWeekMessages();
}

function openRoom({ members, quiet, talk, invited = [], asks = [], meets, ...room }: (typeof rooms)[number]) {
  const { id: group_id } = db
    .insert(groups)
    .values({ tipo: 'publica', ...room, created_at: Date.now() - 90 * DAY_MS })
    .returning()
    .get();
  const [owner = '', ...others] = members.map((handle) => person(handle).id);
  addMember(group_id, owner, 'dono');
  for (const sub of others) addMember(group_id, sub);
  for (const handle of [...invited, ...asks]) {
    const inviter_sub = invited.includes(handle) ? owner : null;
    db.insert(groupApplicants)
      .values({ group_id, account_sub: person(handle).id, inviter_sub })
      .run();
  }
  if (meets) {
    const [title, place, days, hour, going] = meets;
    const { starts_at } = event(title, place, days, hour);
    const { id: meetup_id } = db.insert(meetups).values({ group_id, creator_sub: owner, title, place, starts_at }).returning().get();
    for (const handle of going)
      db.insert(meetupAnswers)
        .values({ meetup_id, account_sub: person(handle).id, answer: 'vou' })
        .run();
  }
  return group_id;
}

/** No browser holds it. */
const addVisitor = (id: string) => db.insert(visitors).values({ id, holder_digest: randomUUID() }).returning().get().id;

async function fillConversations() {
  const note = await keepNote('pifano', 'dm');
  const file = (media_key: string) => ({ media_key, media_size: getMedia(media_key)?.size });
  const files = new Map<string, Partial<Parameters<typeof insertMessage>[0]>>([
    ['[foto]', { kind: 'image', ...file(await keepScene(mural(), 'dm')) }],
    ['[voz]', { kind: 'audio', ...file(note.key), duration_ms: note.seconds * 1000 }],
  ]);
  const lines = talks.flatMap(({ between, quiet, unread = 0, said }) => {
    const [one, other] = [person(between[0]), person(between[1])];
    if (!other.official) {
      // Following each other lets them call, too.
      addFollow(one.id, other.id);
      addFollow(other.id, one.id);
    }
    const conversation_id = ensureConversation(one.id, other.id);
    return said.map((line, index) => ({
      conversation_id,
      sender_sub: line.startsWith('> ') ? one.id : other.id,
      ...(files.get(line) ?? { body: line.replace(/^> /, '') }),
      created_at: hoursAgo(quiet + 0.15 * (said.length - 1 - index) ** 1.8),
      readers: index < said.length - unread ? [one, other] : [other],
    }));
  });
  for (const { readers, ...message } of lines.sort(byTime)) {
    const id = insertMessage(message);
    for (const reader of readers) markRead(message.conversation_id, reader.id, id, message.created_at);
  }
}

/** Caio missed Marina yesterday, and she called back. */
function fillCalls() {
  const [marina, caio] = [person('marina').id, person('caio').id];
  const call = (id: string, caller_sub: string, callee_sub: string, created_at: number) => ({
    ...{ id, caller_sub, callee_sub, created_at, conversation_id: ensureConversation(marina, caio) },
    ...{ rung: true, rings_until: created_at + MINUTE_MS, caller_seen: true, callee_seen: true },
  });
  const [missed, answered] = [hoursAgo(26), hoursAgo(25)];
  db.insert(calls)
    .values([
      { ...call('demo-1', caio, marina, missed), state: 'perdida', ended_at: missed + MINUTE_MS },
      { ...call('demo-2', marina, caio, answered), state: 'encerrada', answered_at: answered + 6000, ended_at: answered + 4 * MINUTE_MS },
    ])
    .run();
}
