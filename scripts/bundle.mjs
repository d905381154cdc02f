import { bin, quietEnv, run } from './lib/run.mjs';

/** Every surface that has screens of its own. */
export const surfaces = ['phone'];

/** The app of one surface as a folder of files, with the workbench that the journeys use. */
export const bundleWeb = (surface) =>
  run(bin('expo'), ['export', '--platform', 'web', '--output-dir', `dist/${surface}`], {
    env: {
      ...quietEnv,
      EXPO_PUBLIC_SURFACE: surface,
      EXPO_PUBLIC_WORKBENCH: '1',
      // The journeys serve a challenge of their own in the vendor's place.
      EXPO_PUBLIC_CAPTCHA_SCRIPT_URL: '/captcha.js',
      // Nor do they ask the public registry anything.
      EXPO_PUBLIC_CLI_REGISTRY_URL: '/registry',
    },
    quiet: true,
  });

/** Proves that the phone's own modules resolve; the app itself is built by the phone's tools. */
export const bundleAndroid = () =>
  run(
    bin('expo'),
    ['export', '--platform', 'android', '--no-bytecode', '--output-dir', 'dist/android'],
    { quiet: true },
  );

if (process.argv[1]?.endsWith('bundle.mjs')) await bundleWeb(process.argv[2] ?? 'phone');
