import type { db } from '@/storage/database/db';
import { hasUnsentIn } from '@/storage/documents/unsentInRoom';

/**
 * Deletes the stored messages of a room, because the service refuses to show the room. The room also leaves the
 * list, unless the person has unsent text there: they can then still read and delete it. Unsent text is never
 * deleted here, since the refusal may end. Never fails.
 */
export async function hideForbiddenRoom(
  store: Pick<typeof db, 'removeRoom'>,
  accountId: string,
  roomId: string,
): Promise<void> {
  const keepsEntry = hasUnsentIn(accountId, roomId);
  await store.removeRoom(accountId, roomId, { keepsEntry }).catch(() => {});
}
