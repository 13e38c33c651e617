import { HOUR_MS } from '../../../common/time';
import { accountKey } from '../device/draft';
import { deviceStorage } from '../device/storage';
import { post } from '../request';
import { resend } from './reachable';

interface OnceOptions<Reply> {
  /** Says whether what was done then is over by now, as after a cancellation: then they want another. Without it, only the server knows. */
  hasEnded?(reply: Reply): Promise<boolean>;
  /** What people read where nobody knows what the server did. */
  inDoubt?: string;
  /** Tells apart what one path does for several things, such as posts that are shared. */
  about?: string | number;
}

const storageKeyOf = (path: string, about: string | number = '') => accountKey(`envio.${path}${about}`);

/** The idempotency key under which it was sent within the last hour, if there was no answer. */
function unansweredKey(storageKey: string) {
  const sent = deviceStorage.getJson<{ key: string; em: number }>(storageKey);
  return sent && Date.now() - sent.em < HOUR_MS ? sent.key : undefined;
}

/** Whether `postOnce` has sent something there without an answer: the page may show by now what that did. */
export const isUnanswered = (path: string, about?: string | number) => !!unansweredKey(storageKeyOf(path, about));

/**
 * `postSurely` for what must not be done twice, such as an order: its idempotency key outlives a reload. Whoever closes the app, or a sheet,
 * before the answer comes, and asks for the same again within the hour, gets what was done then.
 */
export async function postOnce<Reply>(path: string, body: object, options: OnceOptions<Reply> = {}): Promise<Reply> {
  const { hasEnded, inDoubt, about } = options;
  const storageKey = storageKeyOf(path, about);
  const earlier = unansweredKey(storageKey);
  const key = earlier ?? crypto.randomUUID();
  if (!earlier) deviceStorage.setJson(storageKey, { key, em: Date.now() }); // without the body: the server tells another one apart
  const reply = await resend((sending) => post<Reply>(path, body, sending), { key, inDoubt });
  const isOver = earlier && (await hasEnded?.(reply).catch(() => false));
  deviceStorage.remove(storageKey);
  return isOver ? postOnce(path, body, options) : reply;
}
