import { endOpenWork } from '@/chat/ending/conversationEnd';
import { tellLeftWork } from '@/chat/ending/tellLeftWork';
import type { RoomMember } from '@/model/room/room';
import { scheduleClient } from '@/schedules/scheduleClient';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { sessionAccountClient } from '@/sync/account/clients/sessionAccountClient';
import { assertSameAccount } from './assertSameAccount';
import { endAgentRun } from './participation/agentRun';

/**
 * For the list of all members, in which a room's owner also finds their own agents. If the member is one of these agents,
 * its work in the room is ended before `remove` is called.
 */
export async function endingWorkInRoom<Answer>(
  { ownBinding, displayAlias }: RoomMember,
  remove: () => Promise<Answer>,
): Promise<Answer> {
  const sessionId = ownBinding?.kivoSessionId;
  if (!sessionId) return remove();
  const account = { isSignedIn: whileSameAccount() };
  const ports = { runtime: accountRuntime, sessions: sessionAccountClient };
  const left = await endOpenWork([sessionId], scheduleClient, () => endAgentRun(ports, sessionId));
  assertSameAccount(account);
  const answer = await remove();
  if (account.isSignedIn()) tellLeftWork(displayAlias, left);
  return answer;
}
