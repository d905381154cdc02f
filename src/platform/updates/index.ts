import { UPDATES_AT_REST, type Updates } from './types';

/** A browser loads the newest code at each visit, so there is nothing to update. */
export const updates: Updates = {
  enabled: false,
  getState: () => UPDATES_AT_REST,
  subscribe: () => () => {},
  check: async () => ({ found: false }),
  fetch: async () => ({ found: false }),
  reload: async () => {},
};
