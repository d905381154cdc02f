import { hostAccountRuntime } from '@/desktop/bridge/hostAccountRuntime';
import { RootLayout } from '@/shell/RootLayout';
import { serveAccountBy } from '@/sync/account/accountRuntime';

// The first of all layouts: no screen is mounted yet.
serveAccountBy(hostAccountRuntime);

export { RootLayout as DesktopRootLayout };
