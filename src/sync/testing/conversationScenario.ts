import { expect, vi } from 'vitest';
import type { Client } from '@/sync/testing/buildClient';
import { choose, scenario } from '@/sync/testing/seededRun';
import type { World } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';

interface Memory {
  /** The sessions that the person writes in; some began as drafts. */
  chats: string[];
  /** Every message that the person has sent, with its session. */
  sent: Map<string, string>;
  /** Those that the app has had on disk. Of the others, a kill may leave nothing. */
  saved: Set<string>;
  /** Those that went back to the composer, or that another device took out of the queue. */
  withdrawn: Set<string>;
  /** One for each launch of the app. */
  senders: WeakMap<Client, ReturnType<Client['createSender']>>;
}

const ignore = () => {};

function senderOf({ phone: { app } }: World, { senders, saved, withdrawn }: Memory) {
  const sender =
    senders.get(app) ??
    app.createSender(HOME, {
      saved: (id) => saved.add(id),
      returned: (id) => withdrawn.add(id),
    });
  senders.set(app, sender);
  return sender;
}

function send(world: World, memory: Memory, sessionId: string): void {
  const id = `user-${memory.sent.size}`;
  memory.sent.set(id, sessionId);
  void senderOf(world, memory).send(sessionId, { id, content: `Message ${id}` });
}

const isLive = ({ control }: World, id: string) => {
  const session = control.session(id);
  return !!session && !session.deletedAt;
};

type Act = (world: World, memory: Memory, sessionId: string, pick: number) => unknown;

/** A step in one of the chats that the phone shows. */
const here = (act: Act) => (world: World, memory: Memory, pick: number) => {
  const shown = world.phone.listed.filter(({ id }) => memory.chats.includes(id));
  const session = choose(shown, pick);
  if (session) act(world, memory, session.id, pick);
};

/** A step in one of the chats that the machine has. */
const there = (act: Act) => (world: World, memory: Memory, pick: number) => {
  const id = choose(
    memory.chats.filter((chat) => isLive(world, chat)),
    pick,
  );
  if (id) act(world, memory, id, pick);
};

/** The person writes, agents answer or keep them waiting, and streams fail. */
export const conversationScenario = scenario<Memory>({
  setUp: ({ addSession }) => ({
    chats: ['chat0', 'chat1'].map((id) => addSession(id).id),
    sent: new Map(),
    saved: new Set(),
    withdrawn: new Set(),
    senders: new WeakMap(),
  }),

  steps: {
    send: here(send),
    sendMany: here((world, memory, id) => {
      for (let count = 0; count < 3; count += 1) send(world, memory, id);
    }),
    /** Dies between the press and the end of the answer. */
    sendAndDie: here((world, memory, id, pick) => {
      world.phone.killAfter(1 + (pick % 40));
      send(world, memory, id);
    }),
    sendInDraft(world, memory) {
      const { app } = world.phone;
      if (app.useMachinesStore.getState().machines.length === 0) return;
      const launch = {
        machineId: HOME.machineId,
        agentType: 'custom:demo',
        workDir: 'project',
        sessionMode: 'standard',
      } as const;
      const draft = app.buildLocalSessionDraft(launch, HOME.userId, `sess_${memory.chats.length}`);
      memory.chats.push(draft.id);
      app.accountRuntime.persistSession(draft).then(() => send(world, memory, draft.id), ignore);
    },
    resend: (world, memory) => senderOf(world, memory).resend(),
    open: here(({ phone: { app } }, _, id) => {
      app.useChatStore.getState().clear();
      app.useChatStore.getState().setSessionId(id);
      app.syncVisiblePersonalSessionBody(id).catch(ignore);
    }),

    /** Now and then more than a page. */
    agentWrites: there(({ control }, _, id, pick) => {
      for (let count = pick % 20 ? 1 : 210; count > 0; count -= 1) {
        control.addMessage(id, {
          id: `said${(pick + count) % 7}`,
          ts: 1 + pick,
          payload: `${count}`,
        });
      }
    }),
    /** The next message keeps its agent busy, and those after it wait in the queue. */
    agentAsks: ({ control }) =>
      control.scriptReply(HOME.machineId, [{ do: 'ask', title: 'Go on?', content: 'Go on?' }]),
    agentStops: there(({ control }, _, id) => control.stopAgent(id)),
    cancelElsewhere: there(({ control }, { withdrawn }, id) => {
      const cancelled = control.cancelQueued(id);
      if (cancelled) withdrawn.add(cancelled);
    }),
    deleteChat: there(({ control }, _, id, pick) => pick % 4 === 0 && control.deleteSession(id)),
    replayDelta: there(({ control }, _, id, pick) =>
      control.sendDelta(id, { from: pick % 9, to: (pick % 9) + 1 + (pick % 4) }),
    ),
    failStreams: ({ control }) => control.failStreams(HOME.machineId),
    reinstall: ({ control }) => void control.reinstallMachine(HOME.machineId),
    switchIds: ({ control }, _, pick) =>
      control.setMessageIds(HOME.machineId, pick % 2 ? 'machine' : 'client'),
  },

  async settle(world, memory) {
    const { control, phone } = world;
    senderOf(world, memory).resend();
    await phone.idle();
    const chats = memory.chats.filter((id) => isLive(world, id));
    await vi.waitUntil(() => chats.filter(control.stopAgent).length === 0, {
      interval: 2,
      timeout: 10_000,
    });
    await phone.pass(1000);
  },

  async atRest(world, { sent, saved, withdrawn }) {
    const { phone, control } = world;
    const { app } = phone;
    const store = app.personalSessionBodyStore;

    for (const [id, sessionId] of sent) {
      if (!isLive(world, sessionId)) continue;
      const times = control.received(sessionId).filter((taken) => taken.clientMessageId === id);
      const expected = saved.has(id) && !withdrawn.has(id) ? 1 : 0;
      expect(times.length, `times that the agent took up ${id}`).toBe(expected);
    }

    const unsettled = app
      .getChatOutboundSessionIds(HOME.userId)
      .flatMap((sessionId) => app.getChatOutboundMessages(HOME.userId, sessionId))
      .filter(({ id, deliveryState }) => !(withdrawn.has(id) && deliveryState === 'cancelled'));
    expect(unsettled).toEqual([]);

    const sessions = control.sessions(HOME.userId).filter(({ localReady }) => localReady);
    for (const { id, bodyRevision, lastMessagePreview } of sessions) {
      expect(await store.getMessages(HOME.userId, id), id).toMatchObject(control.messages(id));
      expect(phone.listed.find((session) => session.id === id)).toMatchObject({
        bodyRevision,
        lastMessagePreview,
      });
    }
    for (const { sessionId } of await store.getStates(HOME.userId)) {
      if (isLive(world, sessionId)) continue;
      expect(await store.getMessages(HOME.userId, sessionId), sessionId).toEqual([]);
    }
  },
});
