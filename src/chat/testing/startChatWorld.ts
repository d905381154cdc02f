import { vi } from 'vitest';
import type { SessionPatch } from '@/model/session/session';
import { startWorld } from '@/sync/testing/startWorld';
import { HOME } from '../../../local-service/server';
import type { OpenChat, openChat } from './openChat';

export const userRows = (chat: OpenChat) => chat.rows().filter(({ role }) => role === 'user');

/** A signed-in phone on a manual clock, and the session "a" with the message "Hello, a". */
export async function startChatWorld(fields: SessionPatch = {}) {
  const world = await startWorld({ manualClock: true });
  const { phone, control } = world;
  world.addSession('a', fields);
  await phone.signIn();
  await phone.idle();

  async function open(sessionId = 'a', given?: Parameters<typeof openChat>[1]) {
    const chat = phone.app.openChat(sessionId, given);
    await phone.idle();
    return chat;
  }
  /** Waits for something that the machine does. The machine doesn't follow the phone's manual clock. */
  async function until(isReached: () => unknown): Promise<void> {
    await vi.waitUntil(isReached, { interval: 2, timeout: 10_000 });
    await phone.idle();
  }

  return {
    ...world,
    open,
    until,
    outbound: (sessionId = 'a') => phone.app.getChatOutboundMessages(HOME.userId, sessionId),
    storedDraft: (sessionId = 'a') => phone.app.getChatDraft(HOME.userId, sessionId)?.text,
    received: (sessionId = 'a') => control.received(sessionId).map(({ text }) => text),

    async restart(sessionId = 'a') {
      await phone.launch();
      await phone.idle();
      return open(sessionId);
    },

    /** Sends "work". The agent then asks for a permission, and waits for the answer. */
    async keepAgentBusy(chat: OpenChat): Promise<void> {
      control.scriptReply(HOME.machineId, [{ do: 'ask', title: 'Go on?', content: 'Go on?' }]);
      await chat.say('work');
      await until(() => chat.transcript.getState().runPhase === 'waiting_approval');
    },
  };
}
