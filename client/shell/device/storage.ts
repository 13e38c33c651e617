/** Web storage that never throws: what the browser refuses (cookies forbidden, quota full) is held in memory for this page. */
function safeStorage(name: 'localStorage' | 'sessionStorage') {
  const refused = new Map<string, string>();

  function attempt<T>(use: (storage: Storage) => T) {
    try {
      return use(window[name]);
    } catch {
      return undefined; // `refused` stands in
    }
  }

  const get = (key: string) => refused.get(key) ?? attempt((storage) => storage.getItem(key)) ?? null;

  /** False where the value will not outlive the page. */
  function set(key: string, value: string) {
    refused.set(key, value);
    attempt((storage) => {
      storage.setItem(key, value);
      refused.delete(key);
    });
    return !refused.has(key);
  }

  function remove(key: string) {
    refused.delete(key);
    attempt((storage) => storage.removeItem(key));
  }

  return {
    get,
    set,
    remove,
    /** Null where nothing is stored, or something that is no JSON. */
    getJson<T>(key: string): T | null {
      try {
        return JSON.parse(get(key) ?? 'null');
      } catch {
        return null;
      }
    },
    setJson: (key: string, value: unknown) => set(key, JSON.stringify(value)),
    keys: (prefix: string) => [...new Set([...(attempt(Object.keys) ?? []), ...refused.keys()])].filter((key) => key.startsWith(prefix)),
  };
}

/**
 * `localStorage`. What belongs to one account goes under `accountKey(name)`, so that it leaves the device with the account. All
 * else leaves with the last one, unless `DEVICE_KEY` in draft.ts knows it.
 */
export const deviceStorage = safeStorage('localStorage');

/** `sessionStorage`. */
export const tabStorage = safeStorage('sessionStorage');
