import type { DocumentStore } from '@/platform/keyValue/types';

/** Keeps JSON objects even if the app is killed, or the device loses power, right after `flush`. */
export interface LastingStore extends Pick<DocumentStore, 'getItem' | 'setItems'> {
  /** Settles when all values are safe. A store without this function has saved them when `setItems` settles. */
  flush?(): Promise<void>;
}
