import { RootLayout } from '@/shell/RootLayout';
import { serveAccountBy } from '@/sync/account/accountRuntime';
import { engineRuntime } from '@/sync/account/engineRuntime';

// On the phone, the sync engine in this process handles all requests to the account. On the desktop, the host
// answers them (see `DesktopRootLayout`).
serveAccountBy(engineRuntime);

export { RootLayout as PhoneRootLayout };
