import { Hono } from 'hono';
import { type Account, requireUser } from '../accounts/accounts';
import { cityOf } from '../accounts/cities';
import { fields, list, oneOf, Refusal, record, text, whole } from '../core/fields';
import { type PostRecord, postOr404, posts } from '../feed/posts';
import { mediaAddress, ownFile } from '../media/media';
import { notifyMentioned } from '../notices/mentions';
import { notify } from '../notices/notices';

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

/** What somebody may say about a post. The advertisement of a hired creator is no kind that people choose. */
// biome-ignore format: a list of words
const kind = oneOf(
  'post', 'humor', 'curiosidade', 'noticia', 'descoberta', 'educativo', 'pergunta', 'procura', 'indicacao', 'alerta', 'achados',
);

/** Why its media is covered at first, as a list or as a text with commas. Words that nobody knows are left out. */
const sensitive = (value: unknown) => {
  const words = (Array.isArray(value) ? value : String(value ?? '').split(',')).map((word) => String(word).trim().toLowerCase());
  return ['nudez', 'violencia', 'sangue', 'drogas'].filter((mark) => words.includes(mark));
};

const MOST_PHOTOS = 4;
const key = text(200, 'O arquivo');

export const publishRoutes = new Hono().post('/api/posts', async (c) => {
  const author = requireUser(c);
  const sent = await fields(c, {
    body: text(4000, 'A publicação'),
    city: text(60, 'A cidade'),
    kind,
    neighborhood: text(60, 'O bairro'),
    sensitive,
    imageKey: key,
    imageKeys: list(key, MOST_PHOTOS, 'A lista de fotos'),
    videoKey: key,
    audioKey: key,
    recadoTema: text(40, 'O tema'),
    poll: record({ question: text(120, 'A pergunta'), options: list(text(80, 'Cada opção'), 6, 'A enquete') }),
    repostOf: whole(1, Number.MAX_SAFE_INTEGER),
  });
  const { body, city, poll } = sent;
  const shared = sent.repostOf ? firstPost(author, sent.repostOf) : null;
  const files = filesOf(author, sent);
  if (!body && !files && !poll && !shared) throw new Refusal(400, 'Escreva alguma coisa antes de publicar.');
  if (city && city !== 'todas' && !cityOf(city)) throw new Refusal(400, 'Essa cidade ainda não está na rede. Escolha outra.');

  const post = posts.add(
    newPost({
      author_sub: author.id,
      body,
      city: city || 'todas',
      kind: sent.kind,
      neighborhood: sent.neighborhood,
      sensitive: sent.sensitive,
      repost_of: shared?.id ?? null,
      ...files,
    }),
  );
  if (poll) posts.change(post, { poll: { id: post.id, ...newPoll(poll) } });
  const about = { entity: 'post', entity_id: post.id } as const;
  if (shared) notify(shared.author_sub, 'repost', author, { ...about, text: body });
  notifyMentioned(author, body, about, [shared?.author_sub ?? '']);
  return c.json({ ok: true, id: post.id });
});

/** Whoever shares a shared post shares the first one. */
function firstPost(viewer: Account, id: number) {
  const post = postOr404(viewer, String(id));
  return posts.get(post.repost_of ?? 0) ? postOr404(viewer, String(post.repost_of)) : post;
}

type Files = Record<'imageKey' | 'videoKey' | 'audioKey' | 'recadoTema', string> & { imageKeys: string[] };

/** Photos, a clip or a voice note, which the author has sent up before. */
function filesOf(author: Account, { imageKey, imageKeys, videoKey, audioKey, recadoTema }: Files): Partial<PostRecord> | null {
  const photos = [...new Set(imageKeys.length ? imageKeys : [imageKey])].filter(Boolean);
  if (photos.length && videoKey) throw new Refusal(400, 'Envie um vídeo curto ou fotos, não os dois.');
  for (const photo of photos) ownFile(author, photo, 'image');
  if (photos.length) return { media_type: 'image', image_r2_key: photos[0], images: photos.map(mediaAddress) };
  if (videoKey) return { media_type: 'video', image_r2_key: ownFile(author, videoKey, 'video').key };
  if (!audioKey) return null;
  const { key, duration } = ownFile(author, audioKey, 'audio');
  return { media_type: 'audio', image_r2_key: key, recado_tema: recadoTema || null, audio_duracao: duration && Math.ceil(duration) };
}

function newPoll({ question, options }: { question: string; options: string[] }) {
  const filled = options.filter(Boolean);
  if (question.length < 3 || filled.length < 2) throw new Refusal(400, 'Enquete: pergunta + pelo menos 2 opções.');
  return { question, options: filled.map((text, i) => ({ id: i + 1, text })), voters: {} };
}
