import type { Fill } from '../town';

export const fill: Fill = ({ me }) => [
  { name: 'realtime: heartbeat', path: '/api/presence/heartbeat', body: { city: me.city }, everyMs: 60_000 },
  { name: 'realtime: who is online', path: `/api/presence/online?city=${me.city}`, everyMs: 10_000 },
];
