import { readFile } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { settings } from '../../../core/settings';
import { mediaPath } from '../../../media/media';
import type { Media } from '../../../media/schema';
import { connectionFailure, type Network, NetworkFailure } from './network';

const USUAL_LIMIT = 500;
/** However long a link is, it counts as this many characters. */
const LINK_LENGTH = 23;
const ANSWER_TIMEOUT_MS = 20_000;
const UPLOAD_TIMEOUT_MS = 180_000;
const letters = new Intl.Segmenter('pt-BR', { granularity: 'grapheme' });

export const mastodon: Network = {
  measure(text) {
    const counted = text.replace(/https?:\/\/\S+/g, 'x'.repeat(LINK_LENGTH)).replace(/(@\w+)@[\w.-]+\w/g, '$1');
    return [...letters.segment(counted)].length;
  },
  limits: ({ text_limit }) => [text_limit ?? USUAL_LIMIT, text_limit ?? USUAL_LIMIT],
  maxMegabytes: { image: 16, video: 99 },

  async identify(token) {
    const me = await call<{ id: string; username: string; display_name: string }>(token, '/api/v1/accounts/verify_credentials');
    // Older servers don't say; the usual limit holds there.
    const instance = await call<{ configuration?: { statuses?: { max_characters?: number } } }>(token, '/api/v2/instance').catch(
      () => null,
    );
    return {
      external_id: me.id,
      username: me.username,
      name: me.display_name || me.username,
      text_limit: instance?.configuration?.statuses?.max_characters,
    };
  },

  async publish(_channel, token, { text, file, replyTo, key }) {
    const media_ids = file ? [await uploadFile(token, file)] : [];
    const body = JSON.stringify({ status: text, media_ids, in_reply_to_id: replyTo || undefined, language: 'pt' });
    // With the key, the network itself recognises a post that it already has.
    const headers = { 'content-type': 'application/json', 'idempotency-key': key };
    return (await call<{ id: string }>(token, '/api/v1/statuses', { method: 'POST', headers, body })).id;
  },
};

/** A video is ready only some time after it was sent. */
async function uploadFile(token: string, { key, mime }: Media) {
  const body = new FormData();
  body.set('file', new Blob([await readFile(mediaPath(key))], { type: mime }), key.split('/').at(-1));
  try {
    let media = await call<{ id: string; url: string | null }>(token, '/api/v2/media', { method: 'POST', body });
    for (let tries = 0; !media.url && tries < 30; tries++) {
      await wait(2000);
      media = await call(token, `/api/v1/media/${media.id}`);
    }
    return media.id;
  } catch (error) {
    // Nothing is published yet, so it can be tried again without asking.
    if (error instanceof NetworkFailure && error.kind === 'uncertain') throw new NetworkFailure('O Mastodon não recebeu o arquivo.');
    throw error;
  }
}

async function call<T>(token: string, path: string, init: RequestInit = {}): Promise<T> {
  const headers = { ...init.headers, authorization: `Bearer ${token}` };
  const request = {
    ...init,
    headers,
    redirect: 'error',
    signal: AbortSignal.timeout(init.body instanceof FormData ? UPLOAD_TIMEOUT_MS : ANSWER_TIMEOUT_MS),
  } as const;
  let reply: Response;
  let data: { error?: string } | null;
  try {
    reply = await fetch(settings.mastodonServer + path, request);
    data = await reply.json();
  } catch (error) {
    throw connectionFailure('Mastodon', error);
  }
  if (reply.ok) return data as T;
  if (reply.status === 401) throw new NetworkFailure('O Mastodon recusou a autorização. Entre de novo ou cole outro token.', 'revoked');
  if (reply.status === 429) throw new NetworkFailure('O Mastodon pediu para esperar um pouco. Reenvie depois.');
  if (reply.status >= 500) throw new NetworkFailure('O Mastodon não confirmou se recebeu.', 'uncertain');
  throw new NetworkFailure(`O Mastodon recusou: ${data?.error ?? reply.status}`);
}
