import type { Operations } from '@/desktop/host/operations/operation';
import { roomAccountClient } from '@/sync/account/clients/roomAccountClient';
import { sessionAccountClient } from '@/sync/account/clients/sessionAccountClient';

interface OfSession {
  sessionId: string;
}

export const chatOperations: Operations = {
  'session.index.get': async ({ sessionId }: OfSession) => ({
    session: await sessionAccountClient.getSession(sessionId),
  }),
  'room.binding.getBySession': async ({ sessionId }: OfSession) => ({
    binding: await roomAccountClient.getSessionBinding(sessionId),
  }),
};
