import { Hono } from 'hono';
import { CHOSEN_KINDS } from '../../common/posts';
import { member, requireUser } from '../accounts/access';
import { requireCity } from '../accounts/cities';
import { requireDailyLimit } from '../accounts/daily-limits';
import type { Account } from '../accounts/schema';
import { Refusal } from '../core/errors';
import { type Fields, line, list, oneOf, readBody, record, recordId, text } from '../core/validate';
import { write } from '../core/write';
import { findPost, postOr404 } from '../feed/posts';
import { createPost, type NewPost } from '../feed/posts/create';
import { posts } from '../feed/schema';
import { ownFile } from '../media/media';
import { notifyMentioned } from '../notices/mentions';
import { notify } from '../notices/notices';
import { makes } from '../requests/idempotency';
import { sensitiveMarks } from './sensitive';

const MAX_PHOTOS = 4;
const MAX_POLL_OPTIONS = 6;

const mediaKey = text(200, 'O arquivo');

const postFields = {
  body: text(4000, 'A publicação'),
  city: text(60, 'A cidade'),
  kind: oneOf(CHOSEN_KINDS, 'O tipo da publicação').default('post'),
  neighborhood: line(60, 'O bairro'),
  sensitive: sensitiveMarks,
  imageKey: mediaKey,
  imageKeys: list(mediaKey, MAX_PHOTOS, 'A lista de fotos'),
  videoKey: mediaKey,
  audioKey: mediaKey,
  recadoTema: text(40, 'O tema'),
  poll: record({ question: text(120, 'A pergunta'), options: list(text(80, 'Cada opção'), MAX_POLL_OPTIONS, 'A enquete') }),
  repostOf: recordId(),
};

type SentPost = Fields<typeof postFields>;

export const newPostRoutes = new Hono().post('/api/posts', member, makes(posts), async (c) => {
  const sent = await readBody(c, postFields);
  return write<{ ok: true; id: number }>(c, () => {
    const author = requireUser(c);
    const { body, kind, neighborhood, sensitive } = sent;
    const original = sent.repostOf ? originalOf(author, sent.repostOf) : null;
    const city = original && !sent.city ? original.city : requireCity(sent.city);
    const attached = attachmentsOf(author, sent);
    const poll = pollOf(sent);
    if (!body && !attached && !poll && !original) throw new Refusal(400, 'Escreva alguma coisa antes de publicar.');
    requireDailyLimit(author, 'post');

    const { id } = createPost({
      author_sub: author.id,
      body,
      city,
      kind,
      neighborhood,
      sensitive,
      repost_of: original?.id,
      poll,
      ...attached,
    });
    const about = { entity: 'post', entity_id: id } as const;
    if (original) notify(original.author_sub, 'repost', author, { ...about, quote: body });
    notifyMentioned(author, body, about, [original?.author_sub ?? '']);
    return { ok: true, id };
  });
});

/** Whoever shares a shared post shares its original, as long as that exists. */
function originalOf(viewer: Account, id: number) {
  const post = postOr404(viewer, id);
  return post.repost_of && findPost(undefined, post.repost_of) ? postOr404(viewer, post.repost_of) : post;
}

/** Photos, a clip or a voice note, which the author has uploaded before. */
function attachmentsOf(author: Account, { imageKey, imageKeys, videoKey, audioKey, recadoTema }: SentPost): Partial<NewPost> | null {
  const photos = [...new Set(imageKeys.length ? imageKeys : [imageKey])].filter(Boolean);
  if (photos.length && videoKey) throw new Refusal(400, 'Envie um vídeo curto ou fotos, não os dois.');
  if (photos.length) return { media_type: 'image', files: photos.map((photo) => ownFile(author, photo, 'image').key) };
  if (videoKey) return { media_type: 'video', files: [ownFile(author, videoKey, 'video').key] };
  if (!audioKey) return null;
  const { key, duration } = ownFile(author, audioKey, 'audio');
  return { media_type: 'audio', files: [key], recado_tema: recadoTema || null, audio_duracao: duration && Math.ceil(duration) };
}

function pollOf({ poll }: SentPost) {
  if (!poll) return null;
  const options = poll.options.filter(Boolean);
  if (poll.question.length < 3 || options.length < 2) throw new Refusal(400, 'Enquete: pergunta + pelo menos 2 opções.');
  return { question: poll.question, options };
}
