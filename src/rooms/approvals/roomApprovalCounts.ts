import { type CurrentOnly, currentOnly } from '@/model/async/currentOnly';
import { createEventBus } from '@/model/screen/eventBus';

/** The number of people who wait for approval to join, by account and room. */
export function createRoomApprovalCounts() {
  const entries = new Map<string, { count: number; refreshes: CurrentOnly }>();
  const changes = createEventBus<void>('roomApprovalCounts');

  function entryOf(accountId: string, roomId: string) {
    const key = JSON.stringify([accountId, roomId]);
    const entry = entries.get(key) ?? { count: 0, refreshes: currentOnly() };
    entries.set(key, entry);
    return entry;
  }

  function set(accountId: string, roomId: string, count: number): void {
    const entry = entryOf(accountId, roomId);
    entry.refreshes.cancel();
    entry.count = count;
    changes.publish();
  }

  return {
    subscribe: changes.subscribe,
    get: (accountId: string, roomId: string): number => entryOf(accountId, roomId).count,
    set,
    /** Counts the requests that `load` returns. If `load` fails, the count stays as it is. */
    async refresh(accountId: string, roomId: string, load: () => Promise<unknown[]>) {
      const isCurrent = entryOf(accountId, roomId).refreshes.begin();
      const requests = await load().catch(() => null);
      if (requests && isCurrent()) set(accountId, roomId, requests.length);
    },
  };
}

export const roomApprovalCounts = createRoomApprovalCounts();
