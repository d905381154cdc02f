/**
 * Stores whole documents. Every call may fail, for example because the disk is full or the browser's
 * profile is locked.
 */
export interface KeyValueStore {
  getItem(key: string): Promise<string | null>;
  setItem(key: string, value: string): Promise<void>;
  removeItem(key: string): Promise<void>;
}
