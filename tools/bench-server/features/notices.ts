import { DAY_MS } from '../../../common/time';
import { notices } from '../../../server/notices/schema';
import { type Fill, insertRows } from '../town';

export const fill: Fill = ({ scale, people, pick }) => {
  const count = 3000 * scale;
  insertRows(notices, count, (index) => ({
    recipient_sub: people[index % people.length]?.id ?? '',
    actor_sub: pick(people).id,
    kind: 'comment' as const,
    entity: 'post' as const,
    entity_id: 1 + Math.floor(index / 3),
    text: 'Passei por aí hoje cedo, ficou muito bonito.',
    created_at: Date.now() - Math.round(((count - index) * 365 * DAY_MS) / count), // a year of them: half are old enough to go
    read_at: index < count * 0.9 ? Date.now() : null,
  }));
  return [
    { name: 'notices: bell', path: '/api/notifications', everyMs: 20_000 },
    { name: 'notices: mark as read', path: '/api/notifications/read', body: {} },
  ];
};
