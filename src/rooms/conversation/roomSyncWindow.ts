import type { RoomSyncState } from '@/model/room/room';
import {
  incrementRoomSequence,
  isAfterRoomSequence,
  maxRoomSequence,
} from '@/model/room/roomSequence';

export type RoomWindow = Omit<RoomSyncState, 'needsRepair' | 'updatedAt'>;

/** The replica writes a window that ends at "0" for a room without messages. */
export const holdsMessages = (window: RoomSyncState | null): window is RoomSyncState =>
  window !== null && isAfterRoomSequence(window.windowEndSequence, '0');

const liesBeyond = (upper: RoomWindow, lower: RoomWindow): boolean =>
  isAfterRoomSequence(upper.windowStartSequence, incrementRoomSequence(lower.windowEndSequence));

/** A window has no gap, so two become one only where they touch. Otherwise the stored one stays. */
export function mergeRoomSyncWindow(stored: RoomSyncState | null, next: RoomWindow): RoomSyncState {
  const written = { needsRepair: false, updatedAt: new Date().toISOString() };
  if (!holdsMessages(stored)) return { ...next, ...written };
  if (liesBeyond(next, stored) || liesBeyond(stored, next)) return stored;
  const lower = isAfterRoomSequence(stored.windowStartSequence, next.windowStartSequence)
    ? next
    : stored;
  return {
    ...lower,
    ...written,
    windowEndSequence: maxRoomSequence(stored.windowEndSequence, next.windowEndSequence),
    serverLastSequence: maxRoomSequence(stored.serverLastSequence, next.serverLastSequence),
  };
}
