export type Surface = 'phone' | 'desktop' | 'browser';

/** Which product this bundle is. Fixed when it is built, never decided at run time. */
export const surface: Surface =
  process.env.EXPO_PUBLIC_SURFACE === 'desktop'
    ? 'desktop'
    : process.env.EXPO_PUBLIC_SURFACE === 'browser'
      ? 'browser'
      : 'phone';
