import type { JPush } from './types';

/** An iPhone has none: package.json keeps its native half out of that build. */
export const jpush: JPush | null = null;
