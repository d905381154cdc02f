import { randomUUID } from 'node:crypto';
import type { RoomBrowserSession } from '@/model/room';
import type { ServiceState } from './state';
import type { StoredRoom } from './storedRoom';

const LIFETIME_MS = 8 * 3_600_000;

/** Lets one browser of a person into a room, and tells that person's devices. */
export function addBrowserSession(
  { rooms, outbox }: ServiceState,
  room: StoredRoom,
  userId: string,
  fields: Partial<RoomBrowserSession> = {},
): RoomBrowserSession {
  const now = new Date();
  const session = {
    id: `browser_${randomUUID()}`,
    status: 'active',
    clientLabel: 'Browser',
    createdAt: now.toISOString(),
    lastSeenAt: now.toISOString(),
    expiresAt: new Date(now.getTime() + LIFETIME_MS).toISOString(),
    ...fields,
  };
  rooms.viewOf(room, userId).browserSessions.push(session);
  outbox.toAccount(userId, 'room.updated', { event: 'room.updated', roomId: room.id });
  return session;
}
