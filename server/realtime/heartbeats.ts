/** When something last gave a sign of life, by a key of the caller's choice. Kept in memory for `lifeMs`, and lost on a restart. */
export function createHeartbeats(lifeMs: number) {
  /** The oldest first. */
  const beats = new Map<string, number>();
  return {
    beat(key: string) {
      const now = Date.now();
      beats.delete(key);
      beats.set(key, now);
      for (const [oldKey, at] of beats) {
        if (at > now - lifeMs) break;
        beats.delete(oldKey);
      }
    },
    /** Every key that has given a sign lately. */
    alive: () => [...beats].flatMap(([key, at]) => (at > Date.now() - lifeMs ? [key] : [])),
    isAlive: (key: string, withinMs = lifeMs) => (beats.get(key) ?? 0) > Date.now() - withinMs,
    forget: (key: string) => void beats.delete(key),
  };
}
