import {
  desktopAccountActions,
  startDesktopAccountRuntime,
} from '@/desktop/bridge/desktopAccountActions';
import { hostAccountRuntime } from '@/desktop/bridge/hostAccountRuntime';
import { preventOpeningDrops } from '@/platform/fileDrop';
import { findProjectAliasesBy } from '@/projects/projectAliases';
import { RootLayout } from '@/shell/RootLayout';
import { serveAccountBy } from '@/sync/account/accountRuntime';

// This runs before any screen is mounted, so that all requests of the screens go to the host.
serveAccountBy(hostAccountRuntime);
findProjectAliasesBy(async () => {
  // This function is called as soon as the stores contain projects. The runtime accepts requests for their
  // account only a moment later, so wait for its start.
  await startDesktopAccountRuntime();
  return (await desktopAccountActions.resolveProjectAliases()).aliases;
});
preventOpeningDrops();

export { RootLayout as DesktopRootLayout };
