/*
 * Stores the members of each room and the account's join requests, each as a JSON payload beside
 * the columns that find and sort it. Both lists are replaced as a whole, by a DELETE and an INSERT
 * within one `change`. Members come back in the order of their insertion, and join requests with
 * the newest first. `agentStore` uses `readStoredMember` too, when it looks for members whose
 * sessions were lost.
 */
import * as read from '@/model/read/fields';
import { readJoinRequest, readRoomMember } from '@/model/read/readRoom';
import type { RoomJoinRequest, RoomMember } from '@/model/room/room';
import type { Database } from '@/platform/database/types';
import { withWrite } from '@/storage/database/database';
import { createWriter, readPayloads } from '@/storage/database/payloadTables';
import { areSameRows } from '@/storage/database/tableColumns';

export interface StoredRoomMember {
  /** The membership's id. */
  id: string;
  roomId: string;
  payload: RoomMember;
}

/**
 * Matches the whole stored record, not just the member: the `payload` column contains `id`,
 * `roomId` and the member in an inner `payload`.
 */
export const readStoredMember = read.record<StoredRoomMember>({
  id: read.id,
  roomId: read.id,
  payload: read.needed(readRoomMember),
});

/** Who is in each room, and which rooms the account has asked to join. */
export function createRoomMemberStore(opener: () => Promise<Database>) {
  const { change } = createWriter(opener);

  return {
    /**
     * In the order in which the members were stored. Waits for all queued changes, so that a list of members
     * that is about to be written is returned already.
     */
    async getRoomMembers(accountId: string, roomId: string): Promise<StoredRoomMember[]> {
      const connection = await opener();
      return readPayloads(
        await withWrite(() =>
          connection.all(
            'SELECT payload FROM room_members WHERE accountId = ? AND roomId = ? ORDER BY rowid',
            [accountId, roomId],
          ),
        ),
        readStoredMember,
      );
    },

    async replaceRoomMembers(
      accountId: string,
      roomId: string,
      members: readonly StoredRoomMember[],
    ): Promise<void> {
      await change(async (statements) => {
        // Deleting first removes members that the new list lacks and lets the rows be inserted
        // anew in list order, on which `ORDER BY rowid` relies. An empty list leaves the room
        // without members.
        await statements.run('DELETE FROM room_members WHERE accountId = ? AND roomId = ?', [
          accountId,
          roomId,
        ]);
        // The `roomId` column is filled from the argument, but `markMachineAgentsUnavailable`
        // deletes by the `roomId` inside the record. The two must agree, or that DELETE misses the
        // row.
        await statements.run(
          `INSERT INTO room_members (accountId, roomId, membershipId, payload)
           SELECT ?, ?, value ->> 0, value ->> 1 FROM json_each(?)`,
          [
            accountId,
            roomId,
            JSON.stringify(members.map((member) => [member.id, JSON.stringify(member)])),
          ],
        );
      });
    },

    async getRoomJoinRequests(accountId: string): Promise<RoomJoinRequest[]> {
      return readPayloads(
        await (await opener()).all(
          'SELECT payload FROM room_join_requests WHERE accountId = ? ORDER BY createdAt DESC',
          [accountId],
        ),
        readJoinRequest,
      );
    },

    async replaceRoomJoinRequests(
      accountId: string,
      requests: readonly RoomJoinRequest[],
    ): Promise<void> {
      // The values stand in the same order as the columns of the SELECT below, with which they are
      // compared, and as the positions that the INSERT reads.
      const rows = requests.map((item) => [item.id, item.createdAt, JSON.stringify(item)]);
      await change(async (statements) => {
        const before = await statements.all<object>(
          'SELECT requestId, createdAt, payload FROM room_join_requests WHERE accountId = ?',
          [accountId],
        );
        // Compared inside the change, so the rows seen here are the ones that would be replaced.
        // An unchanged list causes no DELETE or INSERT.
        if (areSameRows(before, rows)) return;
        await statements.run('DELETE FROM room_join_requests WHERE accountId = ?', [accountId]);
        await statements.run(
          `INSERT INTO room_join_requests (accountId, requestId, createdAt, payload)
           SELECT ?, value ->> 0, value ->> 1, value ->> 2 FROM json_each(?)`,
          [accountId, JSON.stringify(rows)],
        );
      });
    },
  };
}
