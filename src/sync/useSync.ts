import { createUseSync } from '@/sync/lifecycle/createUseSync';
import { startSync } from '@/sync/startSync';

/** Keeps the phone current while the main screens are mounted. */
export const useSync = createUseSync(() => startSync());
