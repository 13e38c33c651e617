import { Hono } from 'hono';
import { type Account, member } from './accounts';
import { cityOf } from './cities';
import { fields, Refusal, text, whole } from './fields';
import { notifyMentioned } from './mentions';
import { notify } from './notices';
import { type PostRecord, postFor, postOr404, posts } from './posts';

/** A post with nothing but what is given. */
export const newPost = (post: Pick<PostRecord, 'author_sub'> & Partial<PostRecord>): Omit<PostRecord, 'id'> => ({
  source_name: null,
  city: 'todas',
  created_at: Date.now(),
  kind: 'post',
  neighborhood: '',
  resolved_at: null,
  best_comment_id: null,
  body: '',
  media_type: null,
  image_r2_key: null,
  images: [],
  video_poster: null,
  recado_tema: null,
  audio_duracao: null,
  sensitive: [],
  views: 0,
  repost_of: null,
  poll: null,
  market: null,
  professional: null,
  event: null,
  trazi_store: null,
  blg_creator: null,
  likers: [],
  ...post,
});

/** Whoever shares a shared post shares the first one. */
function firstPost(viewer: Account, id: number) {
  const post = postOr404(viewer, String(id));
  return posts.get(post.repost_of ?? 0) ? postOr404(viewer, String(post.repost_of)) : post;
}

export const publishRoutes = new Hono().post('/api/posts', async (c) => {
  const author = member(c);
  const { body, city, repostOf } = await fields(c, {
    body: text(4000, 'A publicação'),
    city: text(60),
    repostOf: whole(1, Number.MAX_SAFE_INTEGER, 'A publicação compartilhada'),
  });
  const shared = repostOf ? firstPost(author, repostOf) : null;
  if (!body && !shared) throw new Refusal(400, 'Escreva alguma coisa antes de publicar.');
  if (city && city !== 'todas' && !cityOf(city)) throw new Refusal(400, 'Essa cidade ainda não está na rede. Escolha outra.');
  const post = posts.add(newPost({ author_sub: author.id, body, city: city || 'todas', repost_of: shared?.id ?? null }));
  const about = { entity: 'post', entity_id: post.id } as const;
  if (shared) notify(shared.author_sub, 'repost', author, { ...about, text: body });
  notifyMentioned(author, body, about, [shared?.author_sub ?? '']);
  return c.json({ ok: true, post: postFor(author, post) });
});
