import type { RoomMember } from '@/model/room/room';
import { toMs } from '@/model/text/time';

/** The first four people who joined. If a date is missing, they keep the given order. */
export function selectRoomAvatarMembers(members: readonly RoomMember[]): RoomMember[] {
  const people = members.filter(({ principalType }) => principalType === 'human');
  if (people.every(({ joinedAt }) => joinedAt)) {
    people.sort((a, b) => toMs(a.joinedAt) - toMs(b.joinedAt) || (a.id < b.id ? -1 : 1));
  }
  return people.slice(0, 4);
}

/** At most two rows. With three people, the last row has two. */
export function getRoomAvatarRows(members: readonly RoomMember[]): RoomMember[][] {
  const shown = selectRoomAvatarMembers(members);
  return [shown.slice(0, -2), shown.slice(-2)].filter((row) => row.length > 0);
}

export function getRoomAvatarMetrics(size: number, count: number) {
  if (count <= 1) return { grouped: false, padding: 0, gap: 0, tileSize: size };
  const [padding, gap] = [2, 1];
  return { grouped: true, padding, gap, tileSize: (size - 2 * padding - gap) / 2 };
}
