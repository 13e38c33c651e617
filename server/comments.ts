import { Hono } from 'hono';
import type { Comment } from '../client/feed/post';
import { type Account, member, whoAsks } from './accounts';
import { fields, Refusal, text, whole } from './fields';
import { authorOf, type CommentRecord, comments, postOr404 } from './posts';

function commentFor(viewer: Account | undefined, record: CommentRecord): Comment {
  const { post_id, likers, views, shares, ...comment } = record;
  const { author_username, ...author } = authorOf(record.author_sub);
  return {
    ...comment,
    ...author,
    my_comment_reaction: viewer && likers.includes(viewer.id) ? 'like' : null,
    comment_likes: likers.length,
    comment_views: views,
    comment_shares: shares,
  };
}

export const commentRoutes = new Hono()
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
