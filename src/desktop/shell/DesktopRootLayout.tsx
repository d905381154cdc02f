import { hostAccountRuntime } from '@/desktop/bridge/hostAccountRuntime';
import { stayOnDrops } from '@/platform/fileDrop';
import { RootLayout } from '@/shell/RootLayout';
import { serveAccountBy } from '@/sync/account/accountRuntime';

// The first of all layouts: no screen is mounted yet.
serveAccountBy(hostAccountRuntime);
stayOnDrops();

export { RootLayout as DesktopRootLayout };
