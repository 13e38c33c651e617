import { HOUR_MS } from '../../../common/time';
import { accountKey } from '../device/draft';
import { deviceStorage } from '../device/storage';

/**
 * Sends what must not be done twice, such as an order, with an idempotency key that outlives a reload. Whoever closes the app before the
 * answer comes, and asks for the same again within the hour, gets the first one; `hasEnded` says whether that is over by now, because
 * then they want another. `name` is one for each kind of thing.
 */
export async function withLastingKey<Reply>(
  name: string,
  send: (key: string) => Promise<Reply>,
  hasEnded: (reply: Reply) => Promise<boolean>,
): Promise<Reply> {
  const storageKey = accountKey(`envio.${name}`);
  const before = deviceStorage.getJson<{ key: string; em: number }>(storageKey);
  const isRepeated = !!before && Date.now() - before.em < HOUR_MS;
  const key = isRepeated ? before.key : crypto.randomUUID();
  if (!isRepeated) deviceStorage.setJson(storageKey, { key, em: Date.now() }); // not what is sent: the server tells that apart
  const reply = await send(key);
  const isOver = isRepeated && (await hasEnded(reply).catch(() => false));
  deviceStorage.remove(storageKey);
  return isOver ? withLastingKey(name, send, hasEnded) : reply;
}
