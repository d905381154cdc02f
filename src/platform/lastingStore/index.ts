import { keyValue } from '@/platform/keyValue';
import { surface } from '@/platform/surface';
import * as ownCopies from './indexedCopies';
import { inTwoPlaces } from './inTwoPlaces';
import type { LastingStore } from './types';

/**
 * Node has no IndexedDB, and a guest's page leaves no database in the guest's browser. If Firefox blocks all cookies,
 * even reading the variable `indexedDB` is an error, so only its name is looked up.
 */
const hasCopies = 'indexedDB' in globalThis && surface !== 'browser';

export const lastingStore: LastingStore = hasCopies
  ? inTwoPlaces(keyValue, globalThis.databaseStart ?? ownCopies)
  : keyValue;
