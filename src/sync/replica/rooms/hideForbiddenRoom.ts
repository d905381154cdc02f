import type { db } from '@/storage/database/db';
import { mayHaveUnsentIn } from '@/storage/documents/unsentInRoom';

/**
 * Deletes the stored messages of a room that the service refuses to show or no longer lists. The room also leaves the
 * list, unless the person has unsent text there: they can then still read and delete it. Unsent text is never
 * deleted here, since the room may return. Never fails.
 */
export async function hideForbiddenRoom(
  store: Pick<typeof db, 'removeRoom'>,
  accountId: string,
  roomId: string,
): Promise<void> {
  const keepsEntry = await mayHaveUnsentIn(accountId, roomId);
  await store.removeRoom(accountId, roomId, { keepsEntry }).catch(() => {});
}
