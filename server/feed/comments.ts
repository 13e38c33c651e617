import { Hono } from 'hono';
import type { Comment } from '../../client/feed/records';
import { type Account, currentUser, requireUser } from '../accounts/accounts';
import { isBlockedPair } from '../accounts/people';
import { fields, Refusal, text, whole } from '../core/fields';
import { notifyMentioned } from '../notices/mentions';
import { notify } from '../notices/notices';
import { isSticker } from '../publish/stickers';
import { authorOf, type CommentRecord, comments, postOr404, posts } from './posts';
import { ownRequest, toggleLike } from './reactions';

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

/** The conversation under a post. What answered somebody whom the viewer does not meet moves up to what that one had answered. */
function threadFor(viewer: Account | undefined, post: number) {
  const all = comments.filter(({ post_id }) => post_id === post);
  const visible = all.filter(({ author_sub }) => !isBlockedPair(viewer?.id, author_sub));
  const shown = new Set(visible.map(({ id }) => id));
  const parentOf = ({ parent_id }: CommentRecord): number | null => {
    const parent = parent_id && !shown.has(parent_id) ? comments.get(parent_id) : undefined;
    return parent ? parentOf(parent) : parent_id;
  };
  return visible.map((comment) => ({ ...commentFor(viewer, comment), parent_id: parentOf(comment) }));
}

function commentOr404(viewer: Account | undefined, id: string) {
  const comment = comments.get(Number(id));
  if (!comment || isBlockedPair(viewer?.id, comment.author_sub)) throw new Refusal(404, 'Este comentário foi apagado.');
  postOr404(viewer, String(comment.post_id));
  return comment;
}

export const commentRoutes = new Hono()
  .get('/api/posts/:id/comments', (c) => {
    const viewer = currentUser(c);
    return c.json({ comments: threadFor(viewer, postOr404(viewer, c.req.param('id')).id) });
  })

  .post('/api/posts/:id/comments', async (c) => {
    const author = requireUser(c);
    const { body, parentId, sticker } = await fields(c, {
      body: text(2000, 'O comentário'),
      parentId: whole(1, Number.MAX_SAFE_INTEGER, 'O comentário respondido'),
      sticker: text(200, 'A figurinha'),
    });
    const post = postOr404(author, c.req.param('id'));
    if (!body && !sticker) throw new Refusal(400, 'Escreva alguma coisa antes de enviar.');
    if (sticker && !isSticker(sticker)) throw new Refusal(404, 'Essa figurinha não existe mais. Escolha outra.');
    const parent = parentId ? commentOr404(author, String(parentId)) : null;
    if (parent && parent.post_id !== post.id) throw new Refusal(404, 'O comentário que você respondia foi apagado.');
    const comment = comments.add({
      post_id: post.id,
      parent_id: parentId,
      author_sub: author.id,
      created_at: Date.now(),
      body,
      sticker_key: sticker || null,
      likers: [],
      views: 0,
      shares: 0,
    });

    const about = { entity: 'post', entity_id: post.id } as const;
    if (parent) notify(parent.author_sub, 'reply', author, { ...about, text: body });
    // Whoever published and was answered hears of it once.
    if (parent?.author_sub !== post.author_sub) notify(post.author_sub, 'comment', author, { ...about, text: body });
    notifyMentioned(author, body, about, [post.author_sub, parent?.author_sub ?? '']);
    return c.json({ ok: true, comment: commentFor(author, comment) });
  })

  .post('/api/posts/:id/best', async (c) => {
    const me = requireUser(c);
    const { commentId } = await fields(c, { commentId: whole(0, Number.MAX_SAFE_INTEGER, 'O comentário') });
    const post = ownRequest(me, c.req.param('id'));
    if (commentId && comments.get(commentId)?.post_id !== post.id) throw new Refusal(404, 'Este comentário foi apagado.');
    const { best_comment_id } = posts.change(post, { best_comment_id: commentId || null });
    return c.json({ best_comment_id });
  })

  .post('/api/comments/:id/react', (c) => {
    const me = requireUser(c);
    const comment = commentOr404(me, c.req.param('id'));
    const { likers } = comments.change(comment, { likers: toggleLike(comment.likers, me.id) });
    const liked = likers.includes(me.id);
    if (liked) notify(comment.author_sub, 'comment_like', me, { entity: 'post', entity_id: comment.post_id, text: comment.body });
    return c.json({ reaction: liked ? 'like' : null });
  })

  .post('/api/comments/:id/view', (c) => {
    const comment = commentOr404(currentUser(c), c.req.param('id'));
    return c.json({ views: comments.change(comment, { views: comment.views + 1 }).views });
  })

  .post('/api/comments/:id/share', (c) => {
    const comment = commentOr404(currentUser(c), c.req.param('id'));
    return c.json({ shares: comments.change(comment, { shares: comment.shares + 1 }).shares });
  });
