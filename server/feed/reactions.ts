import { Hono } from 'hono';
import { type Account, currentUser, requireUser } from '../accounts/accounts';
import { fields, flag, oneOf, Refusal, text, whole } from '../core/fields';
import { Collection } from '../core/store';
import { notify } from '../notices/notices';
import { isBoardPost, type PostRecord, postOr404, posts } from './posts';

/** A post that somebody keeps to find it again: `id` is "<sub> <post>". */
export const saved = new Collection<{ id: string; sub: string; post_id: number; at: number }>('saved');

/** The post at the top of somebody's profile: `id` is the person. */
const pinned = new Collection<{ id: string; post_id: number }>('pinned');

export const pinnedPostOf = (sub: string) => posts.get(pinned.get(sub)?.post_id ?? 0);

/** What a reader finds wrong with a post. It waits until staff has seen to it. */
interface Report {
  id: number;
  post_id: number;
  reporter_sub: string;
  reason: string;
  created_at: number;
  resolved_at: number | null;
}

export const reports = new Collection<Report>('reports');

/** Posts that their author or staff took off the network. Nobody meets them any more, and staff can look them up. */
interface RemovedPost {
  id: number;
  post: Readonly<PostRecord>;
  by: string;
  reason: string;
  at: number;
}

export const removedPosts = new Collection<RemovedPost>('removed_posts');

/** The post of an address, where only its author may do something. */
export function ownPost(me: Account, id: string) {
  const post = postOr404(me, id);
  if (post.author_sub !== me.id) throw new Refusal(403, 'Só quem publicou pode fazer isso.');
  return post;
}

/** The same, for what only a request to the city has. */
export function ownRequest(me: Account, id: string) {
  const post = ownPost(me, id);
  if (!isBoardPost(post)) throw new Refusal(400, 'Isso vale só para pedidos e avisos da cidade.');
  return post;
}

/** Somebody likes what they did not like, and the other way round. */
export const toggleLike = (likers: string[], sub: string) =>
  likers.includes(sub) ? likers.filter((liker) => liker !== sub) : [...likers, sub];

export const reactionRoutes = new Hono()
  .post('/api/reactions', async (c) => {
    const me = requireUser(c);
    const { postId } = await fields(c, { postId: whole(1, Number.MAX_SAFE_INTEGER, 'A publicação') });
    const post = postOr404(me, String(postId));
    const { likers } = posts.change(post, { likers: toggleLike(post.likers, me.id) });
    const liked = likers.includes(me.id);
    if (liked) notify(post.author_sub, 'like', me, { entity: 'post', entity_id: post.id, text: post.body });
    return c.json({ reaction: liked ? 'like' : null });
  })

  .get('/api/saved/ids', (c) => {
    const me = currentUser(c);
    return c.json({ ids: saved.filter(({ sub }) => sub === me?.id).map(({ post_id }) => post_id) });
  })

  .post('/api/posts/:id/save', (c) => {
    const me = requireUser(c);
    const post = postOr404(me, c.req.param('id'));
    const id = `${me.id} ${post.id}`;
    const isSaved = !saved.get(id);
    if (isSaved) saved.add({ id, sub: me.id, post_id: post.id, at: Date.now() });
    else saved.remove(id);
    return c.json({ saved: isSaved });
  })

  .post('/api/posts/:id/pin', (c) => {
    const me = requireUser(c);
    const post = ownPost(me, c.req.param('id'));
    const isPinned = pinnedPostOf(me.id) !== post;
    pinned.remove(me.id);
    if (isPinned) pinned.add({ id: me.id, post_id: post.id });
    return c.json({ pinned: isPinned });
  })

  .post('/api/posts/:id/resolve', async (c) => {
    const me = requireUser(c);
    const { resolved } = await fields(c, { resolved: flag });
    const post = ownRequest(me, c.req.param('id'));
    const { resolved_at } = posts.change(post, { resolved_at: resolved ? (post.resolved_at ?? Date.now()) : null });
    return c.json({ resolved_at });
  })

  .post('/api/posts/:id/report', async (c) => {
    const me = requireUser(c);
    const { reason } = await fields(c, { reason: oneOf('outro', 'spam', 'ofensas', 'golpe') });
    const post = postOr404(me, c.req.param('id'));
    if (post.author_sub === me.id) throw new Refusal(400, 'Esta publicação é sua: você pode excluir quando quiser.');
    const waiting = reports.find((report) => report.post_id === post.id && report.reporter_sub === me.id && !report.resolved_at);
    if (!waiting) reports.add({ post_id: post.id, reporter_sub: me.id, reason, created_at: Date.now(), resolved_at: null });
    return c.json({ ok: true });
  })

  .delete('/api/posts/:id', async (c) => {
    const me = requireUser(c);
    const motivo = text(200)((await c.req.json().catch(() => null))?.motivo); // an author gives none
    const post = postOr404(undefined, c.req.param('id'));
    if (post.author_sub !== me.id && !me.permissions?.includes('remover'))
      throw new Refusal(403, 'Só quem publicou pode excluir esta publicação.');
    removedPosts.add({ id: post.id, post: { ...post }, by: me.id, reason: motivo, at: Date.now() });
    posts.remove(post.id);
    return c.json({ ok: true });
  });
