import { and, desc, eq, inArray, isNotNull, isNull, ne, type SQLWrapper, sql } from 'drizzle-orm';
import { alias, unionAll } from 'drizzle-orm/sqlite-core';
import { Hono } from 'hono';
import type { Post } from '../../client/feed/records';
import type { ComentarioPerfil, CommentsPage, PostsPage } from '../../client/profile/records';
import { anybody, currentUser, member, requireUser } from '../accounts/access';
import { isListedFor } from '../accounts/blocks';
import { type Account, accounts } from '../accounts/schema';
import { db } from '../core/db';
import { pageSize, paginate } from '../core/paging';
import { listPosts, postsFor, suitsAge } from '../feed/posts';
import { comments, posts, savedPosts } from '../feed/schema';
import { personInQuery } from './profile';

/** One entry of the comments tab, before its records are read. */
interface Remark {
  tipo: ComentarioPerfil['tipo'];
  id: number;
  created_at: number;
}

/** Comments and commented shares in one list, newest first. The cursor is "<moment>.<id>" of the last entry before. */
function listRemarks(viewer: Account | undefined, author: Account, cursor: string, limit: number): Remark[] {
  const [, moment, lastId] = /^(\d{1,15})\.(\d{1,15})$/.exec(cursor) ?? [];
  const older = (createdAt: SQLWrapper, id: SQLWrapper) =>
    moment ? sql`(${createdAt}, ${id}) < (${Number(moment)}, ${Number(lastId)})` : undefined;
  const commented = db
    .select({ tipo: sql<Remark['tipo']>`'comentario'`.as('tipo'), id: comments.id, created_at: comments.created_at })
    .from(comments)
    .innerJoin(posts, eq(posts.id, comments.post_id))
    .where(and(eq(comments.author_sub, author.id), older(comments.created_at, comments.id), isListedFor(viewer?.id, posts.author_sub)));
  const shared = db
    .select({ tipo: sql<Remark['tipo']>`'compartilhamento'`.as('tipo'), id: posts.id, created_at: posts.created_at })
    .from(posts)
    .where(and(eq(posts.author_sub, author.id), isNotNull(posts.repost_of), ne(posts.body, ''), older(posts.created_at, posts.id)));
  return unionAll(commented, shared).orderBy(sql`created_at desc`, sql`id desc`).limit(limit).all();
}

function remarksFor(viewer: Account | undefined, page: Remark[]): ComentarioPerfil[] {
  const idsOf = (tipo: Remark['tipo']) => page.flatMap((remark) => (remark.tipo === tipo ? remark.id : []));
  const written = commentsFor(viewer, idsOf('comentario'));
  const postIds = [...idsOf('compartilhamento'), ...written.map(({ comment }) => comment.post_id)];
  const shown = postsFor(viewer, listPosts(viewer, { where: inArray(posts.id, postIds), limit: postIds.length }));
  const postById = new Map(shown.map((post) => [post.id, post]));
  return page.flatMap(({ tipo, id }) => {
    const entry = written.find(({ comment }) => tipo === 'comentario' && comment.id === id);
    const post = postById.get(entry?.comment.post_id ?? id);
    if (!post) return [];
    return entry ? commentItem(entry, post) : shareItem(post);
  });
}

const answered = alias(comments, 'answered');
const answeredAuthor = alias(accounts, 'answered_author');

/** Comments, each with the one that it answers unless the viewer may not see that. */
const commentsFor = (viewer: Account | undefined, ids: number[]) =>
  db
    .select({
      comment: comments,
      parent: {
        id: answered.id,
        author_name: answeredAuthor.name,
        author_username: answeredAuthor.username,
        author_picture: answeredAuthor.picture,
        created_at: answered.created_at,
        body: answered.body,
      },
      answers: sql<number>`(select count(*) from ${comments} as answer where answer.parent_id = ${comments.id})`,
    })
    .from(comments)
    .leftJoin(answered, and(eq(answered.id, comments.parent_id), isListedFor(viewer?.id, answered.author_sub)))
    .leftJoin(answeredAuthor, eq(answeredAuthor.id, answered.author_sub))
    .where(inArray(comments.id, ids))
    .all();

function commentItem({ comment, parent, answers }: ReturnType<typeof commentsFor>[number], post: Post): ComentarioPerfil {
  const { id, body, sticker_key, created_at, like_count, views, shares } = comment;
  return {
    tipo: 'comentario',
    body,
    sticker_key,
    comment_id: id,
    created_at,
    post,
    ...(parent?.id && { parent: parent as ComentarioPerfil['parent'] }),
    metricas: { curtidas: like_count, views, shares, respostas: answers },
  };
}

/** Sharing a share passes on the original, so a share itself is never shared. */
const shareItem = (post: Post): ComentarioPerfil => ({
  tipo: 'compartilhamento',
  body: post.body,
  sticker_key: null,
  created_at: post.created_at,
  post,
  metricas: { curtidas: post.likes, views: post.views, shares: 0, respostas: post.comments },
});

export const tabRoutes = new Hono()
  /** What somebody published, or with `tab=reposts` what they shared. */
  .get('/api/profile/posts', anybody, (c) => {
    const viewer = currentUser(c);
    const { id } = personInQuery(c);
    const kind = c.req.query('tab') === 'reposts' ? isNotNull(posts.repost_of) : isNull(posts.repost_of);
    const { page, nextCursor } = paginate(c, posts.id, (older, limit) =>
      listPosts(viewer, { where: and(eq(posts.author_sub, id), kind, older), limit }),
    );
    return c.json<PostsPage>({ posts: postsFor(viewer, page), nextCursor });
  })

  .get('/api/profile/comments', anybody, (c) => {
    const viewer = currentUser(c);
    const limit = pageSize(c);
    const found = listRemarks(viewer, personInQuery(c), c.req.query('cursor') ?? '', limit + 1);
    const page = found.slice(0, limit);
    const last = page.at(-1);
    const nextCursor = found.length > limit && last ? `${last.created_at}.${last.id}` : null;
    return c.json<CommentsPage>({ items: remarksFor(viewer, page), nextCursor });
  })

  /** The posts that one saved, the last saved first. */
  .get('/api/saved', member, (c) => {
    const me = requireUser(c);
    const rowId = sql<number>`${savedPosts}.rowid`;
    const { page, nextCursor } = paginate(c, rowId, (older, limit) =>
      db
        .select({ id: rowId, post: posts })
        .from(savedPosts)
        .innerJoin(posts, eq(posts.id, savedPosts.post_id))
        .where(and(eq(savedPosts.account_sub, me.id), older, isListedFor(me.id, posts.author_sub), suitsAge(me)))
        .orderBy(desc(rowId))
        .limit(limit)
        .all(),
    );
    return c.json<PostsPage>({
      posts: postsFor(
        me,
        page.map(({ post }) => post),
      ),
      nextCursor,
    });
  });
