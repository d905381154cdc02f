/*
 * Stores an account's rooms: summaries, messages, members, sync windows and join requests, each
 * record as JSON beside the columns that find and sort it. Summaries mostly pass through
 * `writeSummaries`, which merges them with the stored ones and deletes messages below a raised
 * history floor. Messages pass through `messagesStatement`, which leaves out those below the floor
 * of the stored summary. `saveRoomProgress` joins both paths with the window in one transaction.
 * Changes of several steps run inside `change`, so the helpers take its `statements` and open no
 * connection themselves.
 */
import * as read from '@/model/read/fields';
import {
  readJoinRequest,
  readRoomMember,
  readRoomMessage,
  readRoomSummary,
  readRoomSyncState,
} from '@/model/read/readRoom';
import type {
  RoomJoinRequest,
  RoomMember,
  RoomMessage,
  RoomSequence,
  RoomSummary,
  RoomSyncState,
} from '@/model/room/room';
import { isBelowFloor } from '@/model/room/roomFloor';
import { hasReadFurther, withReadMark } from '@/model/room/roomReadMark';
import { isAfterRoomSequence } from '@/model/room/roomSequence';
import { deepEqual } from '@/model/value/deepEqual';
import type { Database, SqlValue, Statements } from '@/platform/database/types';
import { withWrite, withWriteTransaction, writeNote } from '@/storage/database/database';
import { fromJson } from '@/storage/database/fromJson';
import { createWriter, deleteRows, readPayloads } from '@/storage/database/payloadTables';
import { areSameRows } from '@/storage/database/tableColumns';

export interface StoredRoomMember {
  /** The membership's id. */
  id: string;
  roomId: string;
  payload: RoomMember;
}

/**
 * Reads the whole record, in which the member itself is the inner `payload`.
 */
export const readStoredMember = read.record<StoredRoomMember>({
  id: read.id,
  roomId: read.id,
  payload: read.needed(readRoomMember),
});

/**
 * Both bounds are exclusive: `after` 2 and `before` 9 allow the sequences 3 to 8. A bound that is
 * left out does not restrict that side.
 */
export interface RoomMessageWindow {
  before?: RoomSequence;
  after?: RoomSequence;
  /** Takes the newest ones within the bounds. */
  limit?: number;
}

/**
 * What `advance` receives and returns in `saveRoomProgress`. `window` is null as long as no
 * readable window is stored for the room.
 */
interface RoomProgress {
  summary: RoomSummary;
  window: RoomSyncState | null;
}

/**
 * A tuple in the order of the parameters of `run`, so that a statement can be built in one place
 * and spread into the call in another.
 */
type Statement = [sql: string, parameters: SqlValue[]];

/** Decimal texts of one length sort as the numbers do, however long those are. */
const sequenceKey = (sequence: RoomSequence): string => sequence.padStart(40, '0');
/**
 * The upper bound when `before` is missing. Keys consist of digits, and the colon directly follows
 * 9 in ASCII, so it sorts after each key.
 */
const ABOVE_EVERY_KEY = ':';

/**
 * The tables with a `roomId` column, to which one condition on the account and the room applies.
 * `room_join_requests` has no such column, so `clearRoomAccount` adds it separately.
 */
const ROOM_TABLES = ['room_summaries', 'room_messages', 'room_members', 'room_sync_state'];

/**
 * Rooms that are not stored are missing from the result, and the order is not defined. Callers
 * therefore match by id, or ask for a single room and get undefined if it is absent.
 */
async function readSummaries(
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

/**
 * The message at the floor itself stays. With floor 12, message 11 is deleted and 12 is kept. Both
 * sides are padded, because as plain text 9 would sort after 12.
 */
const floorStatement = (accountId: string, roomId: string, floor: RoomSequence): Statement => [
  'DELETE FROM room_messages WHERE accountId = ? AND roomId = ? AND sequenceKey < ?',
  [accountId, roomId, sequenceKey(floor)],
];

/**
 * What only a room's own request tells is kept where the new entry does not bring it, and so is
 * what was read here while the service did not hear of it. No message stays below the floor that a
 * summary names.
 */
async function writeSummaries(
  statements: Statements,
  accountId: string,
  rooms: readonly RoomSummary[],
): Promise<void> {
  // The former rooms are read before anything is written, since the merge, the search for changes
  // and the comparison of floors all need the old state.
  const ids = rooms.map((room) => room.id);
  const stored = await readSummaries(statements, accountId, ids);
  const former = new Map(stored.map((room) => [room.id, room]));
  // Undefined means that the new entry says nothing about a field, so the stored value is kept.
  // Null is an answer and replaces it. For a room that is not stored yet, there is nothing to
  // keep.
  const complete = rooms.map((room): RoomSummary => {
    const held = former.get(room.id);
    const { roomDetail, membershipId, lastReadSequence = '0' } = held ?? {};
    // If the stored room was read further than the new entry knows, the stored mark is put into
    // the entry. Otherwise an older list would make read messages unread again.
    return {
      ...(held && hasReadFurther(held, room) ? withReadMark(room, lastReadSequence) : room),
      roomDetail: room.roomDetail === undefined ? roomDetail : room.roomDetail,
      membershipId: room.membershipId === undefined ? membershipId : room.membershipId,
    };
  });
  // Compares after the merge, so an entry that merely lacks the kept fields does not count as a
  // change. A new room has no former record and is always written.
  const changed = complete.filter((room) => !deepEqual(room, former.get(room.id)));
  for (const { id, historyFromSequence: floor } of changed) {
    // A room without a stored floor is taken to begin at 1, so a first floor of 1 deletes nothing.
    // If the floor rises from 12 to 20, the messages before 20 are deleted. An unchanged floor
    // needs no DELETE.
    if (isAfterRoomSequence(floor, former.get(id)?.historyFromSequence ?? '1')) {
      await statements.run(...floorStatement(accountId, id, floor));
    }
  }
  // Writes just the changed rooms. If there are none, the JSON array is empty and no row is
  // inserted.
  await statements.run(
    `INSERT OR REPLACE INTO room_summaries (accountId, roomId, updatedAt, payload)
     SELECT ?, value ->> 0, value ->> 1, value ->> 2 FROM json_each(?)`,
    [
      accountId,
      JSON.stringify(changed.map((room) => [room.id, room.updatedAt, JSON.stringify(room)])),
    ],
  );
}

/** What was on its way while the history was deleted does not bring any of it back. */
function messagesStatement(
  accountId: string,
  roomId: string,
  messages: readonly RoomMessage[],
  summary: RoomSummary | undefined,
): Statement {
  // Without a stored summary no floor is known, and all messages are kept.
  const rows = messages
    .filter(({ sequence }) => !summary || !isBelowFloor(summary, sequence))
    .map((message) => [
      message.id,
      sequenceKey(message.sequence),
      message.createdAt,
      JSON.stringify(message),
    ]);
  // The table is unique both by message id and by sequence key, and OR REPLACE removes each row
  // that conflicts. If `m1` is stored at 7 and `m2` at 6, then storing `m2` at 7 deletes both old
  // rows and leaves one.
  return [
    `INSERT OR REPLACE INTO room_messages
       (accountId, roomId, messageId, sequenceKey, createdAt, payload)
     SELECT ?, ?, value ->> 0, value ->> 1, value ->> 2, value ->> 3 FROM json_each(?)`,
    [accountId, roomId, JSON.stringify(rows)],
  ];
}

/**
 * Accepts the statements of a running change as well as the database itself. `saveRoomProgress`
 * needs the former, to see the state within its own transaction.
 */
async function readWindow(
  statements: Statements,
  accountId: string,
  roomId: string,
): Promise<RoomSyncState | null> {
  const row = await statements.get<{ payload: string }>(
    'SELECT payload FROM room_sync_state WHERE accountId = ? AND roomId = ?',
    [accountId, roomId],
  );
  // A missing row and a record that cannot be read both give null, so the caller treats the room
  // as one without a window.
  return readRoomSyncState(fromJson(row?.payload)) ?? null;
}

/**
 * The key comes from the state itself, so `accountId` and `roomId` in it must name the room that
 * is meant. A room has at most one window, which is replaced.
 */
const windowStatement = (state: RoomSyncState): Statement => [
  'INSERT OR REPLACE INTO room_sync_state (accountId, roomId, payload) VALUES (?, ?, ?)',
  [state.accountId, state.roomId, JSON.stringify(state)],
];

/** The phone's replica of each account's rooms. */
export function createRoomStore(opener: () => Promise<Database>) {
  const { write, change } = createWriter(opener);

  return {
    async getRoomSummaries(accountId: string): Promise<RoomSummary[]> {
      return readPayloads(
        await (await opener()).all(
          'SELECT payload FROM room_summaries WHERE accountId = ? ORDER BY updatedAt DESC',
          [accountId],
        ),
        readRoomSummary,
      );
    },

    /** Any other room goes with its conversation, unless it is spared or was never listed. */
    async replaceRoomSummaries(
      accountId: string,
      rooms: readonly RoomSummary[],
      spared: readonly string[] = [],
    ): Promise<void> {
      // Listed and spared rooms are both protected from deletion, but only the listed ones are
      // written. A spared room keeps its stored summary.
      const kept = [...rooms.map((room) => room.id), ...spared];
      await change(async (statements) => {
        // For SQLite, `->>` turns a JSON true into 1 and a missing field into NULL, so the inner
        // SELECT finds just the rooms marked as visited. Their summaries are spared by the same
        // condition, so the other tables can still find them there. With `a` listed, `b` spared
        // and `c` visited, a stored room `d` loses its rows in all four tables. An empty list with
        // nothing spared leaves only visited rooms.
        await deleteRows(
          statements,
          ROOM_TABLES,
          `accountId = ? AND roomId NOT IN (SELECT value FROM json_each(?)) AND roomId NOT IN
           (SELECT roomId FROM room_summaries WHERE accountId = ? AND payload ->> 'isVisited')`,
          [accountId, JSON.stringify(kept), accountId],
        );
        await writeSummaries(statements, accountId, rooms);
      });
    },

    /** Like `replaceRoomSummaries`, but the rooms that are not given stay as they are. */
    async upsertRoomSummaries(accountId: string, rooms: readonly RoomSummary[]): Promise<void> {
      await change((statements) => writeSummaries(statements, accountId, rooms));
    },

    /**
     * Reads, changes and writes in one transaction, so that no write of somebody else is lost in
     * between. Null leaves the room as it is. Gives whether the room is stored at all.
     */
    async changeRoomSummary(
      accountId: string,
      roomId: string,
      changeRoom: (held: RoomSummary) => RoomSummary | null,
    ): Promise<boolean> {
      return withWriteTransaction(await opener(), async (statements) => {
        const [held] = await readSummaries(statements, accountId, [roomId]);
        // `changeRoom` is not called for a room that is not stored. It runs while the transaction
        // is open, so it has to return its result directly and not a promise.
        const changed = held && changeRoom(held);
        // The result is merged with the stored room again. A callback that sets `roomDetail` or
        // `membershipId` to undefined therefore does not clear it; null does.
        if (changed) await writeSummaries(statements, accountId, [changed]);
        // True also if `changeRoom` returned null and nothing was written.
        return held !== undefined;
      });
    },

    /** Nothing of the former record survives: the caller passes a complete one. */
    async upsertRoomSummary(accountId: string, room: RoomSummary): Promise<void> {
      // Does not go through `writeSummaries`: no stored field is kept, and no messages are deleted
      // for a new floor.
      await write(
        `INSERT OR REPLACE INTO room_summaries (accountId, roomId, updatedAt, payload)
         VALUES (?, ?, ?, ?)`,
        [accountId, room.id, room.updatedAt ?? null, JSON.stringify(room)],
      );
    },

    // Deletes the room's messages, members and window along with its summary. Join requests stay,
    // because they belong to the account.
    async removeRoom(accountId: string, roomId: string): Promise<void> {
      await change((statements) =>
        deleteRows(statements, ROOM_TABLES, 'accountId = ? AND roomId = ?', [accountId, roomId]),
      );
    },

    /** In ascending sequence. */
    async getRoomMessages(
      accountId: string,
      roomId: string,
      { before, after, limit }: RoomMessageWindow = {},
    ): Promise<RoomMessage[]> {
      // Sorts from the newest down, so that LIMIT keeps the newest messages. With sequences 1 to
      // 10, `after` 2, `before` 9 and `limit` 3, the rows are 8, 7 and 6. SQLite takes -1 as no
      // limit, and a `limit` of 0 has the same effect here as a missing one.
      const rows = await (await opener()).all<{ payload: string }>(
        `SELECT payload FROM room_messages
         WHERE accountId = ? AND roomId = ? AND sequenceKey > ? AND sequenceKey < ?
         ORDER BY sequenceKey DESC LIMIT ?`,
        [
          accountId,
          roomId,
          after == null ? '' : sequenceKey(after),
          before == null ? ABOVE_EVERY_KEY : sequenceKey(before),
          limit || -1,
        ],
      );
      // Turns the descending rows around, so that 8, 7, 6 is returned as 6, 7, 8.
      return readPayloads(rows, readRoomMessage).reverse();
    },

    /** A message replaces the one with its id and the one with its sequence. */
    async saveRoomMessages(
      accountId: string,
      roomId: string,
      messages: readonly RoomMessage[],
    ): Promise<void> {
      if (messages.length === 0) return;
      await change(async (statements) => {
        // The summary is read only for its history floor. Unlike in `saveRoomProgress`, messages
        // of a room that is not stored are saved too.
        const [summary] = await readSummaries(statements, accountId, [roomId]);
        await statements.run(...messagesStatement(accountId, roomId, messages, summary));
      });
    },

    /**
     * Stores messages, and in the same transaction what they change in their room's summary and
     * window, so that the window never stands for rows that are gone. A room that is not stored
     * takes nothing.
     */
    async saveRoomProgress(
      accountId: string,
      roomId: string,
      messages: readonly RoomMessage[],
      advance: (held: RoomProgress) => RoomProgress,
    ): Promise<void> {
      await change(async (statements) => {
        const [summary] = await readSummaries(statements, accountId, [roomId]);
        if (!summary) return;
        const window = await readWindow(statements, accountId, roomId);
        // `advance` must return the same objects for what it leaves alone and new objects for what
        // it changes, because the checks below compare by identity. A summary or window that was
        // changed in place would not be written.
        const next = advance({ summary, window });
        // Runs before the summary is written, so that a floor raised by `advance` also applies to
        // these messages. If the floor rises from 1 to 5 and messages 3 to 6 arrive, all four are
        // inserted here, and `writeSummaries` then deletes 3 and 4.
        await statements.run(...messagesStatement(accountId, roomId, messages, summary));
        if (next.summary !== summary) await writeSummaries(statements, accountId, [next.summary]);
        // A null window does not delete the stored one. `applyRoomHistoryFloor` is the method that
        // drops it.
        if (next.window && next.window !== window) {
          await statements.run(...windowStatement(next.window));
        }
      });
    },

    /** The room's window is dropped too, so that its replica starts afresh above the floor. */
    async applyRoomHistoryFloor(
      accountId: string,
      roomId: string,
      historyFromSequence: RoomSequence,
    ): Promise<void> {
      await change(async (statements) => {
        // The floor is not written into the summary here. `messagesStatement` holds back late
        // messages only by the floor in the stored summary, so that has to be updated as well.
        await statements.run(...floorStatement(accountId, roomId, historyFromSequence));
        await statements.run('DELETE FROM room_sync_state WHERE accountId = ? AND roomId = ?', [
          accountId,
          roomId,
        ]);
      });
    },

    /** A message of unknown age stays. */
    async pruneRoomMessagesBefore(
      accountId: string,
      roomId: string,
      retentionCutoff: string,
    ): Promise<void> {
      // The dates are compared as text, so `retentionCutoff` must have the same format as
      // `createdAt`. A message dated exactly at the cutoff stays.
      await write(
        `DELETE FROM room_messages
         WHERE accountId = ? AND roomId = ? AND createdAt != '' AND createdAt < ?`,
        [accountId, roomId, retentionCutoff],
      );
    },

    /** In the order in which they were given. Waits for the changes queued before it. */
    async getRoomMembers(accountId: string, roomId: string): Promise<StoredRoomMember[]> {
      const connection = await opener();
      // The SELECT runs inside `withWrite`, which gives it its place in the queue behind earlier
      // changes. The other reads of this store go straight to the connection.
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
        // Old rows have to go before the plain INSERT, which would fail on a membership that is
        // still stored. Inserting all members anew also makes the rowids follow the order of the
        // list.
        await statements.run('DELETE FROM room_members WHERE accountId = ? AND roomId = ?', [
          accountId,
          roomId,
        ]);
        // Members are passed as pairs such as `["m1", "{…}"]`. The id is copied into its own
        // column, and the second text is the whole record.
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

    async getRoomSyncState(accountId: string, roomId: string): Promise<RoomSyncState | null> {
      return readWindow(await opener(), accountId, roomId);
    },

    /** `isTrue`: of `watchForLoss`. */
    async putRoomSyncState(state: RoomSyncState, isTrue = () => true): Promise<void> {
      await writeNote(await opener(), isTrue, ...windowStatement(state));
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
      // Built once for two uses: the comparison with the stored columns and the INSERT. Both
      // depend on the order id, date, payload.
      const rows = requests.map((item) => [item.id, item.createdAt, JSON.stringify(item)]);
      await change(async (statements) => {
        const held = await statements.all<object>(
          'SELECT requestId, createdAt, payload FROM room_join_requests WHERE accountId = ?',
          [accountId],
        );
        // Leaves the table alone if the same requests are already stored.
        if (areSameRows(held, rows)) return;
        await statements.run('DELETE FROM room_join_requests WHERE accountId = ?', [accountId]);
        await statements.run(
          `INSERT INTO room_join_requests (accountId, requestId, createdAt, payload)
           SELECT ?, value ->> 0, value ->> 1, value ->> 2 FROM json_each(?)`,
          [accountId, JSON.stringify(rows)],
        );
      });
    },

    async clearRoomAccount(accountId: string): Promise<void> {
      // Needs no list of rooms, because each of these tables has an `accountId` column. Agents
      // have tables of their own, which are not cleared here.
      await change((statements) =>
        deleteRows(statements, [...ROOM_TABLES, 'room_join_requests'], 'accountId = ?', [
          accountId,
        ]),
      );
    },
  };
}
