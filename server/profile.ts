import { Hono } from 'hono';
import { member, userOf, whoAsks } from './accounts';

export const profileRoutes = new Hono()
  .get('/api/session', (c) => {
    const account = whoAsks(c);
    return c.json({ user: account ? userOf(account) : null });
  })

  /** One's own profile; other people's have no page yet. */
  .get('/api/profile', (c, next) => {
    if (c.req.query('sub')) return next();
    const { name, username, picture, badge } = member(c);
    return c.json({ profile: { name, username, picture, badge }, counts: { following: 0, followers: 0 } });
  })

  .get('/api/selo/status', (c) => c.json({ seloAtivo: whoAsks(c)?.badge === 'azul' }));
