import { blocks, follows, mutes } from '../../../server/accounts/schema';
import { type Fill, insertRows } from '../town';

const FOLLOWS_EACH = 20;

export const fill: Fill = ({ people, me }) => {
  const subAt = (index: number) => people[index % people.length]?.id ?? '';
  // Everybody follows the next twenty, and has blocked the 24th and muted the 25th.
  insertRows(follows, people.length * FOLLOWS_EACH, (index) => {
    const follower = Math.floor(index / FOLLOWS_EACH);
    return { follower_sub: subAt(follower), followed_sub: subAt(follower + 1 + (index % FOLLOWS_EACH)) };
  });
  insertRows(blocks, people.length, (index) => ({ blocker_sub: subAt(index), blocked_sub: subAt(index + 24) }));
  insertRows(mutes, people.length, (index) => ({ muter_sub: subAt(index), muted_sub: subAt(index + 25) }));
  return [
    { name: 'accounts: session', path: '/api/session' },
    { name: 'accounts: following', path: `/api/users/${me.id}/following` },
    { name: 'accounts: blocked people', path: '/api/users/blocked' },
    { name: 'accounts: limits', path: '/api/limits' },
    { name: 'accounts: follow', path: `/api/users/${subAt(21)}/follow`, body: {} },
  ];
};
