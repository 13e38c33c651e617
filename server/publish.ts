import { Hono } from 'hono';
import { member } from './accounts';
import { cityOf } from './cities';
import { fields, Refusal, text } from './fields';
import { type PostRecord, postFor, posts } from './posts';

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

export const publishRoutes = new Hono().post('/api/posts', async (c) => {
  const author = member(c);
  const { body, city } = await fields(c, { body: text(4000, 'A publicação'), city: text(60) });
  if (!body) throw new Refusal(400, 'Escreva alguma coisa antes de publicar.');
  if (city && city !== 'todas' && !cityOf(city)) throw new Refusal(400, 'Essa cidade ainda não está na rede. Escolha outra.');
  const post = posts.add(newPost({ author_sub: author.id, body, city: city || 'todas' }));
  return c.json({ ok: true, post: postFor(author, post) });
});
