import { accountKey } from '../../shell/device/draft';
import { deviceStorage } from '../../shell/device/storage';
import type { ChatKind, PendingReply } from './replies';

/** A text that the server has not confirmed. It is stored on the device until then, so a reload loses nothing. */
export interface QueuedText {
  /** The idempotency key: sent again after a lost answer, the text has no second effect. */
  key: string;
  body: string;
  reply: PendingReply | null;
  /** Who wrote it, where that is not the account: the nickname at the time of writing. */
  identity?: object;
}

const prefixOf = (kind: ChatKind) => accountKey(`envio.${kind}-`);

let lastSequence = 0;

/** The unsent texts of one chat of this account. Each has its own storage key, so two tabs cannot overwrite each other. */
export function queueOf(kind: ChatKind, chatId: number) {
  const prefix = `${prefixOf(kind)}${chatId}.`;
  const storageKeys = () => deviceStorage.keys(prefix).sort();
  const read = (storageKey: string) => deviceStorage.getJson<QueuedText>(storageKey);
  /** In the order in which they were written. */
  const all = () => storageKeys().flatMap((storageKey) => read(storageKey) ?? []);
  return {
    all,
    has: (key: string) => all().some((text) => text.key === key),
    add(text: QueuedText) {
      lastSequence = Math.max(Date.now(), lastSequence + 1); // two in one millisecond keep their order
      deviceStorage.setJson(`${prefix}${lastSequence}`, text);
    },
    remove(keys: string[]) {
      for (const storageKey of storageKeys()) if (keys.includes(read(storageKey)?.key ?? '')) deviceStorage.remove(storageKey);
    },
    /** Runs the writes of this chat one after the other, across all tabs. */
    withLock: <T>(write: () => Promise<T>) => navigator.locks.request(prefix, write) as Promise<T>,
  };
}

export function chatsWithQueue(kind: ChatKind) {
  const prefix = prefixOf(kind);
  return new Set(deviceStorage.keys(prefix).map((storageKey) => Number.parseInt(storageKey.slice(prefix.length), 10)));
}
