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

/**
 * `postSurely` for what must not be done twice, such as an order: its idempotency key outlives a reload. Whoever closes the app, or a sheet,
 * before the answer comes, and asks for the same again within the hour, gets what was done then.
 */
export async function postOnce<Reply>(path: string, body: object, options: OnceOptions<Reply> = {}): Promise<Reply> {
  const { hasEnded, inDoubt, about = '' } = options;
  const storageKey = accountKey(`envio.${path}${about}`);
  const before = deviceStorage.getJson<{ key: string; em: number }>(storageKey);
  const isRepeated = !!before && Date.now() - before.em < HOUR_MS;
  const key = isRepeated ? before.key : crypto.randomUUID();
  if (!isRepeated) deviceStorage.setJson(storageKey, { key, em: Date.now() }); // without the body: the server tells another one apart
  const reply = await resend((sending) => post<Reply>(path, body, sending), { key, inDoubt });
  const isOver = isRepeated && (await hasEnded?.(reply).catch(() => false));
  deviceStorage.remove(storageKey);
  return isOver ? postOnce(path, body, options) : reply;
}
