import { Hono } from 'hono';
import type { Comment, FeedPage, Post, SharedPost } from '../client/feed/post';
import type { Badge } from '../client/shell/state';
import { type Account, accounts, member, whoAsks } from './accounts';
import { fields, pageSize, Refusal, text, whole } from './fields';
import { Collection } from './store';

/** What an author wrote and attached. Names, counts and the viewer's own marks are added when it is sent. */
export interface PostRecord
  extends Omit<
    Post,
    'author_name' | 'author_username' | 'author_picture' | 'badge' | 'likes' | 'comments' | 'my_reaction' | 'original' | 'poll'
  > {
  /** `voters`: who chose what, by account. */
  poll: { id: number; question: string; options: { id: number; text: string }[]; voters: Record<string, number> } | null;
  likers: string[];
}

export interface CommentRecord {
  id: number;
  post_id: number;
  parent_id: number | null;
  author_sub: string;
  created_at: number;
  body: string;
  sticker_key: string | null;
  likers: string[];
  views: number;
  shares: number;
}

export const posts = new Collection<PostRecord>('posts');
export const comments = new Collection<CommentRecord>('comments');

const authorOf = (sub: string) => {
  const author: Partial<Account> = accounts.get(sub) ?? {};
  return {
    author_name: author.name ?? 'Alguém',
    author_username: author.username ?? '',
    author_picture: author.picture ?? null,
    badge: author.badge ?? (null as Badge | null),
  };
};

/** A post as one viewer sees it. */
export function postFor(viewer: Account | undefined, record: PostRecord): Post {
  const { likers, poll, ...post } = record;
  return {
    ...post,
    ...authorOf(record.author_sub),
    likes: likers.length,
    comments: comments.filter((comment) => comment.post_id === record.id).length,
    my_reaction: viewer && likers.includes(viewer.id) ? 'like' : null,
    original: sharedPost(record.repost_of),
    poll: poll && pollFor(viewer, poll),
  };
}

function sharedPost(id: number | null): SharedPost | null {
  const post = id && posts.get(id);
  if (!post) return null;
  const { city, created_at, body, media_type, image_r2_key, video_poster } = post;
  const { badge, ...author } = authorOf(post.author_sub);
  return { id, ...author, city, created_at, body, media_type, image_r2_key, video_poster };
}

function pollFor(viewer: Account | undefined, poll: NonNullable<PostRecord['poll']>) {
  const votes = Object.values(poll.voters);
  return {
    id: poll.id,
    question: poll.question,
    options: poll.options.map((option) => ({ ...option, votes: votes.filter((vote) => vote === option.id).length })),
    total: votes.length,
    my_option: (viewer && poll.voters[viewer.id]) ?? null,
  };
}

function commentFor(viewer: Account | undefined, record: CommentRecord): Comment {
  const { post_id, likers, views, shares, ...comment } = record;
  const { author_name, author_picture } = authorOf(record.author_sub);
  return {
    ...comment,
    author_name,
    author_picture,
    my_comment_reaction: viewer && likers.includes(viewer.id) ? 'like' : null,
    comment_likes: likers.length,
    comment_views: views,
    comment_shares: shares,
  };
}

const postOr404 = (id: string) => {
  const post = posts.get(Number(id));
  if (!post) throw new Refusal(404, 'Publicação não encontrada.');
  return post;
};

export const feedRoutes = new Hono()
  .get('/api/feed', (c) => {
    const city = c.req.query('city') || 'todas';
    const viewer = whoAsks(c);
    if (city === 'seguindo' && !viewer) return c.json<FeedPage>({ posts: [], nextCursor: null, requiresLogin: true });
    const limit = pageSize(c);
    // The cursor is the last post of the page before, so what is published meanwhile neither repeats nor hides anything.
    const before = Number(c.req.query('cursor')) || Number.POSITIVE_INFINITY;
    const found = posts
      .filter((post) => post.id < before && (city === 'todas' || post.city === city || post.city === 'todas'))
      .slice(-limit - 1)
      .reverse();
    const page = found.slice(0, limit);
    return c.json<FeedPage>({
      posts: page.map((post) => postFor(viewer, post)),
      nextCursor: found.length > limit ? String(page.at(-1)?.id) : null,
    });
  })

  .get('/api/posts/:id', (c) => c.json({ post: postFor(whoAsks(c), postOr404(c.req.param('id'))) }))

  .get('/api/posts/:id/comments', (c) => {
    const post = postOr404(c.req.param('id'));
    const viewer = whoAsks(c);
    return c.json({ comments: comments.filter((comment) => comment.post_id === post.id).map((comment) => commentFor(viewer, comment)) });
  })

  .post('/api/posts/:id/comments', async (c) => {
    const author = member(c);
    const post = postOr404(c.req.param('id'));
    const { body, parentId } = await fields(c, { body: text(2000, 'O comentário'), parentId: whole(1, Number.MAX_SAFE_INTEGER) });
    if (!body) throw new Refusal(400, 'Escreva alguma coisa antes de enviar.');
    if (parentId && comments.get(parentId)?.post_id !== post.id) throw new Refusal(404, 'O comentário que você respondia foi apagado.');
    const comment = comments.add({
      post_id: post.id,
      parent_id: parentId,
      author_sub: author.id,
      created_at: Date.now(),
      body,
      sticker_key: null,
      likers: [],
      views: 0,
      shares: 0,
    });
    return c.json({ ok: true, comment: commentFor(author, comment) });
  });
