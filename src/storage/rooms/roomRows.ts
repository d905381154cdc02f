import { readRoomSummary } from '@/model/read/readRoom';
import { mergeListedRoom } from '@/model/room/mergeListedRoom';
import type { RoomSequence, RoomSummary } from '@/model/room/room';
import { isAfterRoomSequence } from '@/model/room/roomSequence';
import { deepEqual } from '@/model/value/deepEqual';
import type { SqlValue, Statements } from '@/platform/database/types';
import { readPayloads } from '@/storage/database/payloadTables';

export type Statement = [sql: string, parameters: SqlValue[]];

/** Pads the sequence with zeros, so that SQLite sorts the texts like numbers. */
export const sequenceKey = (sequence: RoomSequence): string => sequence.padStart(40, '0');

export async function readSummaries(
  statements: Statements,
  accountId: string,
  roomIds: readonly string[],
): Promise<RoomSummary[]> {
  return readPayloads(
    await statements.all(
      `SELECT payload FROM room_summaries
       WHERE accountId = ? AND roomId IN (SELECT value FROM json_each(?))`,
      [accountId, JSON.stringify(roomIds)],
    ),
    readRoomSummary,
  );
}

/** Deletes the messages before the floor, the sequence with which the user's history of the room begins. */
export const floorStatement = (
  accountId: string,
  roomId: string,
  floor: RoomSequence,
): Statement => [
  'DELETE FROM room_messages WHERE accountId = ? AND roomId = ? AND sequenceKey < ?',
  [accountId, roomId, sequenceKey(floor)],
];

/**
 * Merges the rooms into the stored ones. A list of rooms lacks `roomDetail` and `membershipId`, which only
 * the request for a single room returns, so the stored values are kept. If a room has a new history floor,
 * the messages before the floor are deleted.
 */
export async function writeSummaries(
  statements: Statements,
  accountId: string,
  rooms: readonly RoomSummary[],
): Promise<void> {
  const ids = rooms.map((room) => room.id);
  const stored = await readSummaries(statements, accountId, ids);
  const former = new Map(stored.map((room) => [room.id, room]));
  const complete = rooms.map((room): RoomSummary => {
    const before = former.get(room.id);
    const { roomDetail, membershipId } = before ?? {};
    return mergeListedRoom(
      {
        ...room,
        roomDetail: room.roomDetail === undefined ? roomDetail : room.roomDetail,
        membershipId: room.membershipId === undefined ? membershipId : room.membershipId,
      },
      before,
    );
  });
  const changed = complete.filter((room) => !deepEqual(room, former.get(room.id)));
  for (const { id, historyFromSequence: floor } of changed) {
    if (isAfterRoomSequence(floor, former.get(id)?.historyFromSequence ?? '1')) {
      await statements.run(...floorStatement(accountId, id, floor));
    }
  }
  await statements.run(
    `INSERT OR REPLACE INTO room_summaries (accountId, roomId, updatedAt, payload)
     SELECT ?, value ->> 0, value ->> 1, value ->> 2 FROM json_each(?)`,
    [
      accountId,
      JSON.stringify(changed.map((room) => [room.id, room.updatedAt, JSON.stringify(room)])),
    ],
  );
}
