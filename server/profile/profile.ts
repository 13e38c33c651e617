import { count, eq } from 'drizzle-orm';
import { Hono } from 'hono';
import type { Person, Post } from '../../client/feed/records';
import type { User } from '../../client/shell/records';
import { anybody, currentUser, member, requireUser } from '../accounts/access';
import { updateAccount, userOf } from '../accounts/accounts';
import { cityNamed } from '../accounts/cities';
import { personFor, personOr404 } from '../accounts/people';
import { personalData, personalFields } from '../accounts/personal';
import { follows } from '../accounts/schema';
import { db } from '../core/db';
import { Refusal } from '../core/errors';
import { readBody, text } from '../core/validate';
import { write } from '../core/write';
import { countWeeklyActivity } from '../feed/highlights';
import { pinnedPostFor } from '../feed/posts/pinned';

interface OwnProfile {
  profile: Pick<User, 'name' | 'username' | 'picture' | 'badge'>;
  counts: { following: number; followers: number };
  pinnedPost: Post | null;
}

const countFollows = (side: 'follower_sub' | 'followed_sub', sub: string) =>
  db.select({ count: count() }).from(follows).where(eq(follows[side], sub)).get()?.count ?? 0;

export const profileRoutes = new Hono()
  /** One's own profile; with `sub`, what a conversation shows of the other person. */
  .get('/api/profile', anybody, (c) => {
    const sub = c.req.query('sub');
    if (sub) {
      const viewer = currentUser(c);
      const account = personOr404(viewer, sub);
      return c.json<{ profile: Person; oficial: boolean }>({ profile: personFor(viewer, account), oficial: account.official });
    }
    const me = requireUser(c);
    const { id, name, username, picture, badge } = me;
    return c.json<OwnProfile>({
      profile: { name, username, picture, badge },
      counts: { following: countFollows('follower_sub', id), followers: countFollows('followed_sub', id) },
      pinnedPost: pinnedPostFor(me, id),
    });
  })

  .post('/api/me/profile', member, async (c) => {
    const { nome, cidade, estado, ...personal } = await readBody(c, {
      nome: text(60, 'O nome'),
      cidade: text(60, 'A cidade'),
      estado: text(2, 'O estado'),
      ...personalFields,
    });
    const name = nome.replace(/\s+/g, ' ');
    if (name.length < 2) throw new Refusal(400, 'Digite seu nome (mínimo 2 letras).', { campo: 'nome' });
    const city = cityNamed(cidade, estado);
    if (cidade && !city) {
      throw new Refusal(400, 'Essa cidade ainda não está na rede. Escreva outra ou deixe em branco.', { campo: 'cidade' });
    }
    return write<{ ok: true; user: User }>(c, () => {
      const me = requireUser(c);
      const home = city ? { city: city.slug, state: city.slug.slice(-2) } : { state: estado || me.state };
      const account = updateAccount(me.id, { name, ...home, ...personalData(personal, me.id) });
      if (account.city !== me.city) countWeeklyActivity(me.id);
      return { ok: true, user: userOf(account) };
    });
  });
