import { expect } from 'vitest';
import type { RoomMessage } from '@/model/room/room';
import type { Client } from '@/sync/testing/buildClient';
import { scenario } from '@/sync/testing/seededRun';
import type { World } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

type OpenRoom = ReturnType<Client['openRoom']>;

interface Memory {
  /** The open room, with the launch of the app in which it was opened. */
  open?: OpenRoom & { app: Client };
  /** Every text that the person has typed. */
  typed: string[];
  /** The texts that were stored on disk. All others may be lost if the app is killed. */
  saved: Set<string>;
  /** The texts that the service has deleted because they were too old. The phone may still have them. */
  expired?: string[];
  /** The texts that were typed before writes to the disk were lost. They may be lost too, or be sent twice. */
  blurred: Set<string>;
}

const ROOM = 'room_open';
const DRAFTS = 'vantorel:roomDrafts:v1';
const accountId = HOME.userId;
const ids = (messages: readonly RoomMessage[]) => messages.map(({ id }) => id);

/** The messages that the service shows to the person. */
function history({ control }: World): RoomMessage[] {
  const floor = +control.roomHistoryFloor(ROOM, accountId);
  return control.roomMessages(ROOM).filter(({ sequence }) => +sequence >= floor);
}

/** Returns the open room. Opens it if it was not opened since the last launch. */
function inRoom({ phone: { app } }: World, memory: Memory): OpenRoom {
  if (memory.open?.app !== app) memory.open = { app, ...app.openRoom(accountId, ROOM) };
  return memory.open;
}

function closeRoom({ phone: { app } }: World, memory: Memory): void {
  if (memory.open?.app === app) memory.open.close();
  memory.open = undefined;
}

function reopenRoom(world: World, memory: Memory): void {
  closeRoom(world, memory);
  inRoom(world, memory);
}

/** Returns a step that needs a signed-in person. */
const here =
  (act: (world: World, memory: Memory, pick: number) => unknown) =>
  (world: World, memory: Memory, pick: number) => {
    if (world.phone.isSignedIn) act(world, memory, pick);
  };

/** Types a text if the composer is empty, and presses "send". */
function say(world: World, memory: Memory): Promise<void> {
  const { composer } = inRoom(world, memory);
  if (!composer.getState().text) {
    const text = `said ${memory.typed.length}`;
    memory.typed.push(text);
    composer.change(text);
  }
  return composer.submit();
}

/**
 * Checks that all messages in the stored window are stored. Reads the window before the messages, because new
 * messages may be stored in between.
 */
async function expectWindowIsStored(world: World): Promise<void> {
  const { db } = world.phone.app;
  const window = await db.getRoomSyncState(accountId, ROOM);
  if (!window) return;
  const stored = new Set(ids(await db.getRoomMessages(accountId, ROOM)));
  const claimed = history(world)
    .filter(({ sequence }) => +sequence >= +window.windowStartSequence)
    .filter(({ sequence }) => +sequence <= +window.windowEndSequence);
  expect(ids(claimed).filter((id) => !stored.has(id))).toEqual([]);
}

/** A person uses an open room, while the replica writes to the same tables. */
export const roomScenario = scenario<Memory>({
  setUp({ control }) {
    control.addRoom(accountId, { id: ROOM, name: 'Open' });
    control.addRoomMessages(ROOM, 'Ben', 120);
    return { typed: [], saved: new Set(), blurred: new Set() };
  },

  steps: {
    hearInRoom(world, memory, pick) {
      if (world.phone.isSignedIn) inRoom(world, memory);
      world.control.addRoomMessage(ROOM, 'Ben', `${pick}`, { silent: pick % 3 === 0 });
    },
    /** Sometimes more messages than a page has, so that there is a gap before the newest ones. */
    missInRoom: ({ control }, _, pick) =>
      control.addRoomMessages(ROOM, 'Ben', (2 + (pick % 70)) * (pick % 3 === 0 ? 6 : 1)),
    sayInRoom: here(say),
    sayInRoomAndDie: here((world, memory, pick) => {
      world.phone.killAfter(1 + (pick % 20));
      void say(world, memory);
    }),
    loseRoomWrites({ phone }, { typed, blurred }, pick) {
      if (pick % 3 > 0) return;
      phone.loseWrites(pick % 50, [DRAFTS]);
      for (const text of typed) blurred.add(text);
    },
    scrollRoom: here((world, memory) => inRoom(world, memory).conversation.loadOlderMessages()),
    /** Clears the history or deletes the record only sometimes, so that the history can become long. */
    clearRoom({ phone: { app }, control }, _, pick) {
      const lastSequence = control.roomMessages(ROOM).at(-1)?.sequence ?? '0';
      if (pick % 4 === 0) control.clearRoomHistory(ROOM, accountId);
      if (pick % 4 === 1) {
        app
          .deleteRoomRecord(accountId, { id: ROOM, status: 'active', lastSequence })
          .catch(() => {});
      }
    },
    expireInRoom({ control }, memory, pick) {
      if (pick % 4 > 0) return;
      const texts = () => control.roomMessages(ROOM).map(({ text }) => text);
      const before = texts();
      control.expireRoomMessages(ROOM, 1 + (pick % 300));
      const kept = new Set(texts());
      memory.expired = [...(memory.expired ?? []), ...before.filter((text) => !kept.has(text))];
    },
    /** The person scrolls up, or returns to the newest message. */
    leaveEnd: here((world, memory, pick) =>
      inRoom(world, memory).conversation.setActive(pick % 2 === 0, pick % 2 === 1),
    ),
    reopenRoom: here(reopenRoom),
  },

  closeScreens: closeRoom,

  always({ phone }, { open, typed, saved }) {
    const drafts = phone.documents.get(DRAFTS) ?? '';
    for (const text of typed) if (drafts.includes(`"${text}"`)) saved.add(text);
    if (open?.app !== phone.app) return;
    const sequences = open.conversation.getState().messages.map(({ sequence }) => +sequence);
    expect(sequences).toEqual([...new Set(sequences)].sort((a, b) => a - b));
  },

  /** The person returns to the newest message, and sends the text that is still in the composer. */
  async settle(world, memory) {
    const { composer, conversation } = inRoom(world, memory);
    conversation.setActive(true);
    for (let round = 0; round < 5 && composer.getState().text; round++) {
      void composer.submit();
      await world.phone.pass(16_000);
    }
    if (memory.expired) {
      // The phone only notices expired messages when it fetches a page, so a new message makes it fetch one.
      // This has to be the last message: if the text above was sent before and has expired, the service answers
      // with the expired message, which the phone then stores again.
      world.control.addRoomMessage(ROOM, 'Ben', 'Anybody here?');
      await world.phone.pass(16_000);
      // An open room goes on showing the expired messages.
      reopenRoom(world, memory);
    }
  },

  async atRest(world, memory) {
    const { phone, control } = world;
    for (const text of memory.typed) {
      if (memory.expired?.includes(text) || memory.blurred.has(text)) continue;
      const times = control.roomMessages(ROOM).filter((message) => message.text === text).length;
      const expected = memory.saved.has(text) ? [1] : [0, 1];
      expect(expected, `times that "${text}" stands in the room`).toContain(times);
    }
    await expectWindowIsStored(world);
    const { conversation } = inRoom(world, memory);
    await phone.idle();
    const { state, messages, hasOlder, membership } = conversation.getState();
    const truth = history(world);
    expect({ state, membership }).toEqual({ state: 'ready', membership: 'active' });
    expect(ids(messages)).toEqual(ids(truth.slice(-messages.length)));
    expect(hasOlder).toBe(messages.length < truth.length);
    expect(ids(await phone.app.db.getRoomMessages(accountId, ROOM))).toEqual(ids(truth));
    expect(phone.app.getRoomListSnapshot(accountId)?.rooms).toMatchObject([{ unreadCount: 0 }]);
  },
});
