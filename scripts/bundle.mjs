import { bin, quietEnv, run } from './lib/run.mjs';

/** Every surface that has screens of its own. */
export const surfaces = ['phone'];

/** The app of one surface as a folder of files for any web server. */
export const bundleWeb = (surface) =>
  run(bin('expo'), ['export', '--platform', 'web', '--output-dir', `dist/${surface}`], {
    env: { ...quietEnv, EXPO_PUBLIC_SURFACE: surface },
    quiet: true,
  });

/** Proves that the phone's own modules resolve; the app itself is built by the phone's tools. */
export const bundleAndroid = () =>
  run(
    bin('expo'),
    ['export', '--platform', 'android', '--no-bytecode', '--output-dir', 'dist/android'],
    { quiet: true },
  );
