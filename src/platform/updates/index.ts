import { UPDATES_AT_REST, type Updates } from './types';

/** A browser gets the newest code with each visit. */
export const updates: Updates = {
  enabled: false,
  getState: () => UPDATES_AT_REST,
  subscribe: () => () => {},
  check: async () => ({ found: false }),
  fetch: async () => ({ found: false }),
  reload: async () => {},
};
