// The runtime has to come first: it installs fast refresh and the error overlay.
import '@expo/metro-runtime';
import { registerRootComponent } from 'expo';
import { ExpoRoot } from 'expo-router';
import { createRouteContext, type RouteTable } from '@/routeTables/context';

if (process.env.EXPO_PUBLIC_SURFACE === 'desktop') {
  require('@/desktop/host/installPageHost').installPageHost();
}

if (
  process.env.EXPO_PUBLIC_SURFACE !== 'desktop' &&
  process.env.EXPO_PUBLIC_SURFACE !== 'browser'
) {
  // Opens the database while the first screens are loaded and drawn. An error is ignored here, because the
  // first use of the database opens it again.
  //
  // A push notification can start the app in the background on an iPhone that was not unlocked since it was switched on.
  // The file can't be read then, and the app would use a database in memory even after the phone is unlocked.
  const isInBackground = require('@/platform/appState').getAppActivity() === 'background';
  if (require('@/platform/os').os !== 'ios' || !isInBackground) {
    require('@/storage/database/database')
      .getDb()
      .catch(() => {});
  }
}

/**
 * `EXPO_PUBLIC_SURFACE` is compared here and not in `platform/surface`, because the bundler then leaves out
 * the code of the other surfaces.
 */
const routes: RouteTable =
  process.env.EXPO_PUBLIC_SURFACE === 'desktop'
    ? require('@/routeTables/desktop').desktopRoutes
    : process.env.EXPO_PUBLIC_SURFACE === 'browser'
      ? require('@/routeTables/browser').browserRoutes
      : require('@/routeTables/phone').phoneRoutes;

const context = createRouteContext(routes);

registerRootComponent(() => <ExpoRoot context={context} />);
