import { answer } from '@/desktop/host/answer';
import { control } from '@/desktop/host/control';
import { filesFacet } from '@/desktop/host/files/filesFacet';
import { sessionFilesFacet } from '@/desktop/host/files/sessionFilesFacet';
import { accountOperations, dataQueries } from '@/desktop/host/operations';
import { run } from '@/desktop/host/run';
import { syncFacet } from '@/desktop/host/syncFacet';
import { fetchPublishedCliVersion } from '@/machines/cliVersion';
import type { DesktopHostBridge } from '@/platform/desktopHost/bridge';

/**
 * Gives the window a desktop bridge if no shell has done so, as in a browser. This bridge uses the same
 * engine, relay and clients as the phone. A bridge that a shell has installed is not changed, even if it is
 * incomplete.
 */
export function installPageHost(): void {
  const page = globalThis as { vantorelDesktop?: Partial<DesktopHostBridge> };
  page.vantorelDesktop ??= {
    sync: syncFacet,
    account: { execute: ({ operation, input }) => run(accountOperations, operation, [input]) },
    data: { query: ({ method, args }) => run(dataQueries, method, args) },
    app: {
      getLatestCliVersion: () =>
        answer(async () => ({ version: await fetchPublishedCliVersion(true) })),
    },
    files: filesFacet,
    sessionFiles: sessionFilesFacet,
    control,
  };
}
