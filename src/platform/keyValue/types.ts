/**
 * Stores whole documents. Every call may fail, for example because the disk is full or the browser's
 * profile is locked.
 */
export interface KeyValueStore {
  getItem(key: string): Promise<string | null>;
  setItem(key: string, value: string): Promise<void>;
  removeItem(key: string): Promise<void>;
}

export interface DocumentStore extends KeyValueStore {
  /** Stores all these values or none of them, even if the app is killed meanwhile. */
  setItems(values: ReadonlyMap<string, string>): Promise<void>;
}
