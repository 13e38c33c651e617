import { Hono } from 'hono';
import type { MomentoPraca } from '../../client/feed/records';
import { Collection } from '../core/store';

/** A tip for the square, as the staff enter it. */
export interface Moment extends Required<MomentoPraca> {
  id: number;
  /** The higher comes first. */
  prioridade: number;
  starts_at: number;
  ends_at: number;
  active: boolean;
}

export const moments = new Collection<Moment>('moments');

export const momentRoutes = new Hono().get('/api/praca/momentos', (c) => {
  const now = Date.now();
  const running = moments
    .filter(({ active, starts_at, ends_at }) => active && starts_at <= now && ends_at > now)
    .sort((one, other) => other.prioridade - one.prioridade || one.ends_at - other.ends_at);
  return c.json({ momentos: running.map(({ nome, oque, como, rota, cta, ico }): MomentoPraca => ({ nome, oque, como, rota, cta, ico })) });
});
