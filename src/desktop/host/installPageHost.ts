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
 * Takes the place of a desktop shell where there is none, as in a browser: the same bridge, made of
 * the engine, the relay and the clients that a phone has in its own process. A shell's bridge, be it
 * incomplete, is left as it is.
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
