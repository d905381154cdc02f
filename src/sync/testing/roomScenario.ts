import { expect } from 'vitest';
import type { RoomMessage } from '@/model/room/room';
import type { Client } from '@/sync/testing/buildClient';
import { scenario } from '@/sync/testing/seededRun';
import type { World } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

type RoomConversation = ReturnType<Client['createRoomConversation']>;

interface Memory {
  /** With the launch that it belongs to. */
  open?: { app: Client; conversation: RoomConversation };
  /** How many messages the person has tried to send. */
  said: number;
}

const ROOM = 'room_open';
const accountId = HOME.userId;
const ignore = () => {};
const ids = (messages: readonly RoomMessage[]) => messages.map(({ id }) => id);

/** What the service still shows to the person. */
function history({ control }: World): RoomMessage[] {
  const floor = +control.roomHistoryFloor(ROOM, accountId);
  return control.roomMessages(ROOM).filter(({ sequence }) => +sequence >= floor);
}

/** Opens the room unless it is open in this launch. */
function inRoom({ phone: { app } }: World, memory: Memory): RoomConversation {
  if (memory.open?.app === app) return memory.open.conversation;
  const ports = { ...app.accountRoomPorts(accountId, ROOM), onNewMessages: ignore };
  const conversation = app.createRoomConversation(ports);
  memory.open = { app, conversation };
  conversation.start?.();
  conversation.setActive(true);
  return conversation;
}

/** The window first: rows are never written after the window that stands for them. */
async function expectWindowIsBacked(world: World): Promise<void> {
  const { db } = world.phone.app;
  const window = await db.getRoomSyncState(accountId, ROOM);
  if (!window) return;
  const held = new Set(ids(await db.getRoomMessages(accountId, ROOM)));
  const claimed = history(world)
    .filter(({ sequence }) => +sequence >= +window.windowStartSequence)
    .filter(({ sequence }) => +sequence <= +window.windowEndSequence);
  expect(ids(claimed).filter((id) => !held.has(id))).toEqual([]);
}

/** A room is open while its replica writes the same tables. */
export const roomScenario = scenario<Memory>({
  setUp({ control }) {
    control.addRoom(accountId, { id: ROOM, name: 'Open' });
    control.addRoomMessages(ROOM, 'Ben', 120);
    return { said: 0 };
  },

  steps: {
    hearInRoom(world, memory, pick) {
      inRoom(world, memory);
      world.control.addRoomMessage(ROOM, 'Ben', `${pick}`, { silent: pick % 3 === 0 });
    },
    missInRoom: ({ control }, _, pick) => control.addRoomMessages(ROOM, 'Ben', 2 + (pick % 70)),
    sayInRoom(world, memory) {
      const text = `said ${++memory.said}`;
      inRoom(world, memory)
        .sendMessage({ clientMessageId: text, text, attachmentIds: [], mentionMembershipIds: [] })
        .catch(ignore);
    },
    scrollRoom: (world, memory) => void inRoom(world, memory).loadOlderMessages(),
    /** Seldom, or no history would grow long. */
    clearRoom({ phone: { app }, control }, _, pick) {
      const lastSequence = control.roomMessages(ROOM).at(-1)?.sequence ?? '0';
      if (pick % 4 === 0) control.clearRoomHistory(ROOM, accountId);
      if (pick % 4 === 1) {
        void app.deleteRoomRecord(accountId, { id: ROOM, status: 'active', lastSequence });
      }
    },
    reopenRoom(world, memory) {
      if (memory.open?.app === world.phone.app) memory.open.conversation.stop?.();
      memory.open = undefined;
      inRoom(world, memory);
    },
  },

  always({ phone }, { open }) {
    if (open?.app !== phone.app) return;
    const sequences = open.conversation.getState().messages.map(({ sequence }) => +sequence);
    expect(sequences).toEqual([...new Set(sequences)].sort((a, b) => a - b));
  },

  async atRest(world, memory) {
    const { phone } = world;
    await expectWindowIsBacked(world);
    const conversation = inRoom(world, memory);
    await phone.idle();
    const { state, messages, hasOlder, membershipId } = conversation.getState();
    const truth = history(world);
    expect({ state, isMember: !!membershipId }).toEqual({ state: 'ready', isMember: true });
    expect(ids(messages)).toEqual(ids(truth.slice(-messages.length)));
    expect(hasOlder).toBe(messages.length < truth.length);
    expect(ids(await phone.app.db.getRoomMessages(accountId, ROOM))).toEqual(ids(truth));
    expect(phone.app.getRoomListSnapshot(accountId)?.rooms).toMatchObject([{ unreadCount: 0 }]);
  },
});
