import type { JPush } from './types';

/** There is no JPush on an iPhone. `react-native.config.js` keeps its native code out of the iOS build. */
export const jpush: JPush | null = null;
