import { keyValue } from '@/platform/keyValue';
import { surface } from '@/platform/surface';
import * as ownCopies from './indexedCopies';
import { inTwoPlaces } from './inTwoPlaces';
import type { LastingStore } from './types';

/** Node has no IndexedDB, and a guest's page leaves no database in the guest's browser. */
const hasCopies = typeof indexedDB !== 'undefined' && surface !== 'browser';

export const lastingStore: LastingStore = hasCopies
  ? inTwoPlaces(keyValue, globalThis.databaseStart ?? ownCopies)
  : keyValue;
