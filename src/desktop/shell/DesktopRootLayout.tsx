import {
  desktopAccountActions,
  startDesktopAccountRuntime,
} from '@/desktop/bridge/desktopAccountActions';
import { hostAccountRuntime } from '@/desktop/bridge/hostAccountRuntime';
import { stayOnDrops } from '@/platform/fileDrop';
import { findProjectAliasesBy } from '@/projects/projectAliases';
import { RootLayout } from '@/shell/RootLayout';
import { serveAccountBy } from '@/sync/account/accountRuntime';

// The first of all layouts: no screen is mounted yet.
serveAccountBy(hostAccountRuntime);
findProjectAliasesBy(async () => {
  // The projects are told before the host can be asked in the name of their account.
  await startDesktopAccountRuntime();
  return (await desktopAccountActions.resolveProjectAliases()).aliases;
});
stayOnDrops();

export { RootLayout as DesktopRootLayout };
