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
  // It opens while the first screens are read and drawn. Whoever uses it hears of a failure.
  require('@/storage/database/database')
    .getDb()
    .catch(() => {});
}

/** Written out in full, since only a literal test keeps the other surfaces' code out of a bundle. */
const routes: RouteTable =
  process.env.EXPO_PUBLIC_SURFACE === 'desktop'
    ? require('@/routeTables/desktop').desktopRoutes
    : process.env.EXPO_PUBLIC_SURFACE === 'browser'
      ? require('@/routeTables/browser').browserRoutes
      : require('@/routeTables/phone').phoneRoutes;

const context = createRouteContext(routes);

registerRootComponent(() => <ExpoRoot context={context} />);
