/*
 * Makes mutual follows out of the demo conversations and adds two past calls between marina and
 * caio. People and conversations are looked up in their stores, so both must be filled before this
 * runs.
 */
import { addRelation, follows } from '../accounts/people';
import { calls } from '../conversations/calls/calls';
import { conversations } from '../conversations/messages/conversations';
import { person } from './people';

const MINUTE = 60_000;

/** Who writes to each other follows each other, too, and so may call. Marina and Caio have done it. */
export function friends() {
  // Conversations with this account are passed over and lead to no follows.
  const official = person('vorale').id;
  for (const { subs } of conversations.all()) {
    if (subs.includes(official)) continue;
    addRelation(follows, subs[0], subs[1]);
    addRelation(follows, subs[1], subs[0]);
  }
  const [marina, caio] = [person('marina').id, person('caio').id];
  // Becomes 0 when the two have no conversation.
  const conversation = conversations.find(({ subs }) => subs.includes(marina) && subs.includes(caio))?.id ?? 0;
  const about = { conversation, seen: [marina, caio] };
  // 26 and 25 hours ago, so the missed call is the older one.
  const [missed, answered] = [Date.now() - 26 * 60 * MINUTE, Date.now() - 25 * 60 * MINUTE];
  calls.add({
    ...about,
    id: 'demo-1',
    from: caio,
    to: marina,
    state: 'perdida',
    created_at: missed,
    answered_at: null,
    ended_at: missed + MINUTE,
  });
  // Answered after 6 seconds and ended 4 minutes after it began, which leaves 3:54 of talk.
  calls.add({
    ...{ ...about, id: 'demo-2', from: marina, to: caio, state: 'encerrada', created_at: answered },
    ...{ answered_at: answered + 6000, ended_at: answered + 4 * MINUTE },
  });
}
