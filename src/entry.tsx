// The runtime has to come first: it installs fast refresh and the error overlay.
import '@expo/metro-runtime';
import { registerRootComponent } from 'expo';
import { ExpoRoot } from 'expo-router';
import { ctx } from '@/shell/routeTable';

registerRootComponent(() => <ExpoRoot context={ctx} />);
