import type { Room, RoomNotificationPreferences } from '@/model/room/room';
import type { RoomChanges } from '@/sync/account/clients/roomAccountClient';

/** Tells by the room as it is now whether a request of which no answer came has changed it. */
export function isRoomChanged(
  room: Room | null,
  changes: RoomChanges & Partial<RoomNotificationPreferences>,
): boolean {
  const settings = { ...room, ...room?.limits } as Record<string, unknown>;
  return Object.entries(changes).every(([name, value]) => settings[name] === value);
}
