import { generateTraceId } from '@/model/relay/traceId';
import { personalSyncIdentity } from '@/model/session/sessionSync';
import { RelayCutOffError, RelayTimeoutError } from '@/sync/relay/connection/relayRequests';
import type { RelayManager } from '@/sync/relay/relayManager';
import { assertSyncPage, type HistorySyncPage } from './historySyncPage';
import type { ServingMachine } from './machineCapabilities';
import { pageSizes } from './pageSizes';

const CONNECT_WAIT_MS = 5000;
const PAGE_WAIT_MS = 30_000;

/**
 * Returns the function that requests a page of a conversation, as large as the line can carry in a few seconds. With
 * `repeatsNewest`, the page begins with the stored revision itself, so that it can be compared.
 */
export function pageFetcher(getRelayManager: () => RelayManager | null) {
  const sizes = pageSizes();

  return async function fetchPage(
    { id: machineId, daemonInstallationId }: ServingMachine,
    sessionId: string,
    storedRevision: number,
    repeatsNewest: boolean,
  ): Promise<HistorySyncPage> {
    const relay = getRelayManager();
    if (!relay) throw new Error('machine_offline');
    const syncId = `replica_${generateTraceId()}`;
    const limit = sizes.next(sessionId);
    // If the line carries only one message at a time, it has to be a new one.
    const isRepeated = repeatsNewest && storedRevision > 0 && limit > 1;
    const params = {
      ...personalSyncIdentity(daemonInstallationId),
      sessionId,
      syncId,
      afterRevision: storedRevision - Number(isRepeated),
      limit,
    };
    const request = { type: 'req', method: 'session.history.sync', params } as const;
    const requestedAt = performance.now();
    const response = await relay
      .sendWhenReady(machineId, request, CONNECT_WAIT_MS, PAGE_WAIT_MS)
      .catch((error) => {
        if (error instanceof RelayTimeoutError) sizes.lost(sessionId);
        if (error instanceof RelayCutOffError) sizes.cutOff(requestedAt);
        throw error;
      });
    if (!response.ok) throw new Error(response.error || 'history_sync_failed');
    const page = assertSyncPage(response.payload, sessionId, syncId, daemonInstallationId);
    sizes.arrived(page, requestedAt);
    return page;
  };
}
