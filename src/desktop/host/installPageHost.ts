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
 * Puts a desktop bridge on the window where no shell has done so, as in a browser. This bridge
 * consists of the engine, relay and clients that a phone has in its own process. A shell's bridge
 * stays as it is, even an incomplete one.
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
