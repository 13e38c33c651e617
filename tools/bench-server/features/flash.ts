import { debateMessages, debateParticipants, debates, debateVotes } from '../../../server/flash/debates/schema';
import { type Fill, insertRows } from '../town';

/** A quarter of all is said and voted in the first debate: its size must not matter. */
export const fill: Fill = ({ scale, people, pick, random }) => {
  const count = 40 * scale;
  const anyDebate = () => (random() < 0.25 ? 1 : 1 + Math.floor(random() * count));
  insertRows(debates, count, (i) => ({
    ...{ code: `debate-${i + 1}`, title: 'Praia ou serra?', side_a: 'Praia', side_b: 'Serra' },
    ...{ creator_sub: pick(people).id, status: i % 10 ? ('ended' as const) : ('live' as const) },
  }));
  insertRows(debateParticipants, 10 * count, () => ({ debate_id: anyDebate(), account_sub: pick(people).id }));
  insertRows(debateVotes, 10 * count, (i) => ({ debate_id: anyDebate(), account_sub: pick(people).id, side: i % 2 ? 'A' : 'B' }));
  insertRows(debateMessages, 60 * count, (i) => ({
    ...{ debate_id: anyDebate(), author_sub: pick(people).id, text: 'Na serra não tem maresia.' },
    kind: i % 10 ? ('chat' as const) : ('question' as const),
  }));
  return [
    { name: 'debates: list', path: '/api/flash-debates?limit=30' },
    { name: 'debates: live ones in the short videos', path: '/api/flash-debates?status=live&limit=5' },
    { name: 'debates: room poll', path: '/api/flash-debates/debate-1' },
    { name: 'debates: vote', path: '/api/flash-debates/debate-1/vote', body: { side: 'A' } },
  ];
};
