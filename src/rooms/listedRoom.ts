import { wasToldLately } from '@/model/account/listAnswers';
import type { Room, RoomMember, RoomSummary } from '@/model/room/room';
import type { Subscribable } from '@/model/screen/whenever';
import { getRoomListSnapshot, subscribeRoomListSnapshots } from '@/model/stores/roomListSnapshot';
import { deepEqual } from '@/model/value/deepEqual';

/** A room's entry in the list of rooms, which the replica keeps true even where an event is lost. */
export interface ListedRoom extends Subscribable {
  get(): RoomSummary | undefined;
  /** The service has told the list just now, and will tell it again. */
  isCurrent(): boolean;
}

export const listedRoom = (accountId: string, roomId: string): ListedRoom => ({
  subscribe: subscribeRoomListSnapshots,
  get: () => getRoomListSnapshot(accountId)?.rooms.find(({ id }) => id === roomId),
  isCurrent: () => wasToldLately('rooms'),
});

const differs = (summary: RoomSummary, room: Room, members: readonly RoomMember[]): boolean =>
  summary.name !== room.name ||
  summary.status !== room.status ||
  (summary.membershipStatus ?? 'active') !== (room.membershipStatus ?? 'active') ||
  (members.length > 0 && summary.humanCount + summary.agentCount !== members.length);

/**
 * Calls back after each change of the entry, and says whether the list knows of a change that the
 * open room has not heard of. Gives the end of that.
 */
export function followListedRoom(
  listed: ListedRoom,
  getOpen: () => { room: Room | null; members: readonly RoomMember[] },
  listener: (isOutdated: boolean, summary: RoomSummary | undefined) => void,
): () => void {
  let last = listed.get();
  let isOver = false;

  function look(): void {
    const summary = listed.get();
    if (isOver || deepEqual(summary, last)) return;
    last = summary;
    const { room, members } = getOpen();
    if (room) listener(!summary || differs(summary, room, members), summary);
  }

  // The list hears of an event first; by the time of the look, the open room has heard of it too.
  const unsubscribe = listed.subscribe(() => queueMicrotask(look));
  return () => {
    isOver = true;
    unsubscribe();
  };
}
