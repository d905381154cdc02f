import { delay } from '@/model/async/delay';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import {
  isRoomAccountForbidden,
  isRoomAccountNotFound,
  roomAccountClient,
} from './roomAccountClient';

const AGAIN_MS = 2000;

async function askTwice<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  const isCurrent = whileSameAccount();
  try {
    return await ask();
  } catch (error) {
    if (!isRoomAccountForbidden(error) && !isRoomAccountNotFound(error)) throw error;
    await delay(AGAIN_MS);
    if (!isCurrent()) throw error;
    return ask();
  }
}

/**
 * For whoever gives up a room, with its messages and its draft, when it is refused: one refusal may
 * be a proxy's, or hold only while a membership changes.
 */
export const patientRoomClient = (): typeof roomAccountClient => ({
  ...roomAccountClient,
  getRoom: (roomId) => askTwice(() => roomAccountClient.getRoom(roomId)),
  listMembers: (roomId) => askTwice(() => roomAccountClient.listMembers(roomId)),
  listMessages: (roomId, query) => askTwice(() => roomAccountClient.listMessages(roomId, query)),
});
