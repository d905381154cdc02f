import { delay } from '@/model/async/delay';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { isRoomUnavailable, roomAccountClient } from './roomAccountClient';

const AGAIN_MS = 2000;

async function askTwice<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
  const isCurrent = whileSameAccount();
  try {
    return await ask();
  } catch (error) {
    if (!isRoomUnavailable(error)) throw error;
    await delay(AGAIN_MS);
    if (!isCurrent()) throw error;
    return ask();
  }
}

/**
 * Like `roomAccountClient`, but sends a request again if the service refuses access to a room. The callers
 * hide such a room and delete its stored messages. A single refusal is no proof: it may come from a proxy, or
 * last only while a membership changes.
 */
export const patientRoomClient = (): typeof roomAccountClient => ({
  ...roomAccountClient,
  getRoom: (roomId) => askTwice(() => roomAccountClient.getRoom(roomId)),
  listMembers: (roomId) => askTwice(() => roomAccountClient.listMembers(roomId)),
  listMessages: (roomId, query) => askTwice(() => roomAccountClient.listMessages(roomId, query)),
});
