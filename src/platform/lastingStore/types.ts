import type { KeyValueStore } from '@/platform/keyValue/types';

/** Keeps JSON objects even if the app is killed, or the device loses power, right after `flush`. */
export interface LastingStore extends Pick<KeyValueStore, 'getItem' | 'setItem'> {
  /** Settles when all values are safe. A store without this function has saved a value when `setItem` settles. */
  flush?(): Promise<void>;
}
