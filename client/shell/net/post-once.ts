import { HOUR_MS } from '../../../common/time';
import { accountKey } from '../device/draft';
import { deviceStorage } from '../device/storage';
import { post } from '../request';
import { resend } from './reachable';

/**
 * `postSurely` for what must not be done twice, such as an order: its idempotency key outlives a reload. Whoever closes the app before the
 * answer comes, and asks for the same again within the hour, gets what was done then. `hasEnded` says whether that is over by now, as
 * after a cancellation: then they want another.
 */
export async function postOnce<Reply>(
  path: string,
  body: object,
  hasEnded: (reply: Reply) => Promise<boolean>,
  inDoubt?: string,
): Promise<Reply> {
  const storageKey = accountKey(`envio.${path}`);
  const before = deviceStorage.getJson<{ key: string; em: number }>(storageKey);
  const isRepeated = !!before && Date.now() - before.em < HOUR_MS;
  const key = isRepeated ? before.key : crypto.randomUUID();
  if (!isRepeated) deviceStorage.setJson(storageKey, { key, em: Date.now() }); // without the body: the server tells another one apart
  const reply = await resend((options) => post<Reply>(path, body, options), { key, inDoubt });
  const isOver = isRepeated && (await hasEnded(reply).catch(() => false));
  deviceStorage.remove(storageKey);
  return isOver ? postOnce(path, body, hasEnded, inDoubt) : reply;
}
