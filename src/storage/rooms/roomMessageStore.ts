import { readRoomMessage, readRoomSyncState } from '@/model/read/readRoom';
import type { RoomMessage, RoomSequence, RoomSummary, RoomSyncState } from '@/model/room/room';
import { isBelowFloor } from '@/model/room/roomFloor';
import type { Database, Statements } from '@/platform/database/types';
import { writePosition } from '@/storage/database/database';
import { fromJson } from '@/storage/database/fromJson';
import { createWriter, readPayloads } from '@/storage/database/payloadTables';
import {
  floorStatement,
  readSummaries,
  type Statement,
  sequenceKey,
  writeSummaries,
} from '@/storage/rooms/roomRows';

export interface RoomMessageWindow {
  before?: RoomSequence;
  after?: RoomSequence;
  /** If more messages than this lie between `after` and `before`, the newest are returned. */
  limit?: number;
}

export interface RoomProgress {
  summary: RoomSummary;
  window: RoomSyncState | null;
}

/** Sorts after every `sequenceKey`, because these consist of digits, and a colon sorts after the digit 9. */
const ABOVE_EVERY_KEY = ':';

/**
 * Stores the messages, except those that the user has deleted from the room's history. Such messages may still
 * arrive if they were requested before the deletion.
 */
function messagesStatement(
  accountId: string,
  roomId: string,
  messages: readonly RoomMessage[],
  summary: RoomSummary | undefined,
): Statement {
  const rows = messages
    .filter(({ sequence }) => !summary || !isBelowFloor(summary, sequence))
    .map((message) => [
      message.id,
      sequenceKey(message.sequence),
      message.createdAt,
      JSON.stringify(message),
    ]);
  return [
    `INSERT OR REPLACE INTO room_messages
       (accountId, roomId, messageId, sequenceKey, createdAt, payload)
     SELECT ?, ?, value ->> 0, value ->> 1, value ->> 2, value ->> 3 FROM json_each(?)`,
    [accountId, roomId, JSON.stringify(rows)],
  ];
}

async function readWindow(
  statements: Statements,
  accountId: string,
  roomId: string,
): Promise<RoomSyncState | null> {
  const row = await statements.get<{ payload: string }>(
    'SELECT payload FROM room_sync_state WHERE accountId = ? AND roomId = ?',
    [accountId, roomId],
  );
  return readRoomSyncState(fromJson(row?.payload)) ?? null;
}

const windowStatement = (state: RoomSyncState): Statement => [
  'INSERT OR REPLACE INTO room_sync_state (accountId, roomId, payload) VALUES (?, ?, ?)',
  [state.accountId, state.roomId, JSON.stringify(state)],
];

/** The messages of each room, and its window: the newest range that is stored without a gap. */
export function createRoomMessageStore(opener: () => Promise<Database>) {
  const { write, change } = createWriter(opener);

  return {
    /** In ascending sequence. */
    async getRoomMessages(
      accountId: string,
      roomId: string,
      { before, after, limit }: RoomMessageWindow = {},
    ): Promise<RoomMessage[]> {
      const rows = await (await opener()).all<{ payload: string }>(
        `SELECT payload FROM room_messages
         WHERE accountId = ? AND roomId = ? AND sequenceKey > ? AND sequenceKey < ?
         ORDER BY sequenceKey DESC LIMIT ?`,
        [
          accountId,
          roomId,
          after == null ? '' : sequenceKey(after),
          before == null ? ABOVE_EVERY_KEY : sequenceKey(before),
          // For SQLite, -1 means no limit.
          limit || -1,
        ],
      );
      return readPayloads(rows, readRoomMessage).reverse();
    },

    /**
     * A message replaces stored messages with the same id or the same sequence. The app stores messages with
     * `saveRoomProgress`, together with the window.
     */
    async saveRoomMessages(
      accountId: string,
      roomId: string,
      messages: readonly RoomMessage[],
    ): Promise<void> {
      if (messages.length === 0) return;
      await change(async (statements) => {
        const [summary] = await readSummaries(statements, accountId, [roomId]);
        await statements.run(...messagesStatement(accountId, roomId, messages, summary));
      });
    },

    /**
     * Stores the messages together with the room's changed summary and window, in one transaction. So the
     * window never includes messages that are not stored. Does nothing if the room itself is not stored.
     */
    async saveRoomProgress(
      accountId: string,
      roomId: string,
      messages: readonly RoomMessage[],
      advance: (stored: RoomProgress) => RoomProgress,
    ): Promise<void> {
      await change(async (statements) => {
        const [summary] = await readSummaries(statements, accountId, [roomId]);
        if (!summary) return;
        const window = await readWindow(statements, accountId, roomId);
        const next = advance({ summary, window });
        await statements.run(...messagesStatement(accountId, roomId, messages, summary));
        if (next.summary !== summary) await writeSummaries(statements, accountId, [next.summary]);
        if (next.window && next.window !== window) {
          await statements.run(...windowStatement(next.window));
        }
      });
    },

    /**
     * Deletes the messages before `historyFromSequence`, with which the user's history of the room now
     * begins. The room's window is deleted too, so that the history is fetched again from there.
     */
    async applyRoomHistoryFloor(
      accountId: string,
      roomId: string,
      historyFromSequence: RoomSequence,
    ): Promise<void> {
      await change(async (statements) => {
        await statements.run(...floorStatement(accountId, roomId, historyFromSequence));
        await statements.run('DELETE FROM room_sync_state WHERE accountId = ? AND roomId = ?', [
          accountId,
          roomId,
        ]);
      });
    },

    /** Deletes the messages that were sent before `retentionCutoff`. A message without a date stays. */
    async pruneRoomMessagesBefore(
      accountId: string,
      roomId: string,
      retentionCutoff: string,
    ): Promise<void> {
      await write(
        `DELETE FROM room_messages
         WHERE accountId = ? AND roomId = ? AND createdAt != '' AND createdAt < ?`,
        [accountId, roomId, retentionCutoff],
      );
    },

    async getRoomSyncState(accountId: string, roomId: string): Promise<RoomSyncState | null> {
      return readWindow(await opener(), accountId, roomId);
    },

    /** `isIntact` comes from `watchForLoss`. If messages were lost, the window is not written. */
    async putRoomSyncState(state: RoomSyncState, isIntact = () => true): Promise<void> {
      await writePosition(await opener(), isIntact, ...windowStatement(state));
    },
  };
}
