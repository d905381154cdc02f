import { readSessionBinding } from '@/model/read/readRoom';
import { readSession } from '@/model/read/readSession';
import type { RoomSessionBinding } from '@/model/room/room';
import type { Session } from '@/model/session/session';
import { isRecord } from '@/model/value/isRecord';
import { createDesktopPort, DesktopHostError } from '@/platform/desktopHost/call';

export class DesktopChatDataError extends DesktopHostError {
  override name = 'DesktopChatDataError';
}

const host = createDesktopPort({
  prefix: 'desktop-chat',
  Failure: DesktopChatDataError,
  unavailable: 'Desktop Chat account bridge is unavailable.',
});

const SESSION_ID = /^[^\u0000-\u001f\u007f]{1,191}$/;

async function ask(operation: string, sessionId: string): Promise<Record<string, unknown>> {
  if (!SESSION_ID.test(sessionId)) {
    throw new DesktopChatDataError('INVALID_INPUT', 'Desktop Chat identifier is invalid.');
  }
  const answer = await host.account(operation, { sessionId });
  if (!isRecord(answer)) throw invalid();
  return answer;
}

const invalid = () =>
  new DesktopChatDataError('INVALID_OUTPUT', 'Desktop Chat projection is invalid.');

/** Requests data about one session from the host. */
export const desktopChatDataPort = {
  async getSession(sessionId: string): Promise<Session> {
    const session = readSession((await ask('session.index.get', sessionId)).session);
    // Another session's record is rejected, because the chat would show the wrong conversation.
    if (session?.id !== sessionId) throw invalid();
    return session;
  },

  /** Returns null if the session does not belong to an agent in a room. */
  async getRoomBinding(sessionId: string): Promise<RoomSessionBinding | null> {
    const { binding } = await ask('room.binding.getBySession', sessionId);
    if (binding === null) return null;
    const read = readSessionBinding(binding);
    if (!read) throw invalid();
    return read;
  },
};
