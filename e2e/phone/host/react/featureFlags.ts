import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { Parts } from './reactModules';

const FLAGS =
  '../../../../node_modules/react-native/src/private/featureflags/ReactNativeFeatureFlags.js';

/**
 * React Native's own feature flags. All are undefined, so that React Native uses the defaults of a release
 * build.
 */
export function featureFlags(): Parts {
  const source = readFileSync(fileURLToPath(new URL(FLAGS, import.meta.url)), 'utf8');
  const names = [...source.matchAll(/createNativeFlagGetter\('(\w+)'/g)].map(([, name]) => name);
  return {
    NativeReactNativeFeatureFlagsCxx: Object.fromEntries(
      names.map((name) => [name, () => undefined]),
    ),
  };
}
