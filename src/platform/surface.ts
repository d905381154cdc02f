export type Surface = 'phone' | 'desktop' | 'browser';

/** Which product this bundle is. This is fixed when the bundle is built. */
export const surface: Surface =
  process.env.EXPO_PUBLIC_SURFACE === 'desktop'
    ? 'desktop'
    : process.env.EXPO_PUBLIC_SURFACE === 'browser'
      ? 'browser'
      : 'phone';
