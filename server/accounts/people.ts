import { Hono } from 'hono';
import type { Person } from '../../client/feed/records';
import { fields, Refusal, text } from '../core/fields';
import { Collection } from '../core/store';
import { notify } from '../notices/notices';
import { type Account, accounts, requireUser } from './accounts';

/** Who follows whom, and who blocked whom: `id` is "<from> <to>". */
export interface Relation {
  id: string;
  from: string;
  to: string;
  at: number;
}

export const follows = new Collection<Relation>('follows');
export const blocks = new Collection<Relation>('blocks');

export const idOf = (from: string, to: string) => `${from} ${to}`;

/** Makes somebody follow or block somebody. Does nothing the second time. */
export function addRelation(ties: Collection<Relation>, from: string, to: string) {
  if (!ties.get(idOf(from, to))) ties.add({ id: idOf(from, to), from, to, at: Date.now() });
}

export const isFollowing = (from: string | undefined, to: string) => !!from && !!follows.get(idOf(from, to));

/** Whether one of the two blocked the other: then neither meets the other anywhere. */
export const isBlockedPair = (one: string | undefined, other: string) =>
  !!one && !!(blocks.get(idOf(one, other)) || blocks.get(idOf(other, one)));

/** Somebody as lists of people show them to one viewer. */
export const personFor = (viewer: Account | undefined, { id, name, picture, username, city, badge }: Account): Person => ({
  sub: id,
  name,
  picture,
  username,
  city,
  badge,
  viewerFollows: isFollowing(viewer?.id, id),
});

/** The account that an address names, unless the viewer may not meet it. */
export function personOr404(viewer: Account | undefined, sub: string) {
  const account = accounts.get(sub);
  if (!account || account.blocked || isBlockedPair(viewer?.id, sub)) throw new Refusal(404, 'Essa pessoa não está mais na Voralê.');
  return account;
}

/** From now on neither of the two meets the other. */
function block(viewer: Account, sub: string) {
  const { id } = personOr404(undefined, sub);
  if (id === viewer.id) throw new Refusal(400, 'Você não pode bloquear a si.');
  addRelation(blocks, viewer.id, id);
  follows.remove(idOf(viewer.id, id));
  follows.remove(idOf(id, viewer.id));
}

export const peopleRoutes = new Hono()
  /** Whom people write to when they want the network itself. */
  .get('/api/vorale', (c) => {
    const account = accounts.find(({ official }) => official === true);
    return c.json({ oficial: account ? { sub: account.id } : null });
  })

  .get('/api/users/:sub/following', (c) => {
    const viewer = requireUser(c);
    const { id } = personOr404(viewer, c.req.param('sub'));
    const people = follows.filter(({ from }) => from === id).map(({ to }) => accounts.get(to));
    return c.json({
      people: people
        .filter((account) => !!account)
        .filter((account) => !isBlockedPair(viewer.id, account.id))
        .map((account) => personFor(viewer, account)),
    });
  })

  .post('/api/users/:sub/follow', (c) => {
    const viewer = requireUser(c);
    const { id } = personOr404(viewer, c.req.param('sub'));
    if (id === viewer.id) throw new Refusal(400, 'Seguir a si não muda nada.');
    const following = !isFollowing(viewer.id, id);
    if (following) {
      addRelation(follows, viewer.id, id);
      notify(id, 'follow', viewer);
    } else follows.remove(idOf(viewer.id, id));
    return c.json({ ok: true, following });
  })

  .post('/api/users/:sub/block', (c) => {
    block(requireUser(c), c.req.param('sub'));
    return c.json({ ok: true, blocked: true });
  })

  .post('/api/blocks', async (c) => {
    const viewer = requireUser(c);
    block(viewer, (await fields(c, { sub: text(60) })).sub);
    return c.json({ ok: true, blocked: true });
  })

  .delete('/api/blocks/:sub', (c) => {
    blocks.remove(idOf(requireUser(c).id, c.req.param('sub')));
    return c.json({ ok: true, blocked: false });
  });
