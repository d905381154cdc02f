export interface RecentCache<Value> {
  get(key: string): Value | undefined;
  set(key: string, value: Value): void;
}

/** Keeps the entries that were used last, each for a while after its last use. */
export function recentCache<Value>(capacity: number, maxAgeMs: number): RecentCache<Value> {
  /** The least recently used comes first. */
  const entries = new Map<string, { value: Value; usedAt: number }>();

  function evict(): void {
    for (const [key, { usedAt }] of entries) {
      if (entries.size <= capacity && Date.now() - usedAt <= maxAgeMs) return;
      entries.delete(key);
    }
  }

  function set(key: string, value: Value): void {
    entries.delete(key);
    entries.set(key, { value, usedAt: Date.now() });
    evict();
  }

  return {
    set,
    get(key) {
      evict();
      const entry = entries.get(key);
      if (entry) set(key, entry.value);
      return entry?.value;
    },
  };
}
