import { inTime, type OpenWork } from '@/chat/ending/conversationEnd';
import type { ReadList } from '@/model/read/answers';
import type { RoomMember } from '@/model/room/room';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { isRoomUnavailable } from '@/sync/account/clients/roomAccountClient';
import { assertSameAccount } from './assertSameAccount';
import { changeAndEndWork, readWorkInRoom } from './workInRoom';

// When a person leaves or dissolves a room, the work of all their agents there ends. The members are loaded anew each
// time: the list on the screen may be old, and lack an agent that was added on another device.

type LoadMembers = () => Promise<ReadList<RoomMember>>;

const UNKNOWN_WORK: OpenWork = { isRunning: null, schedules: null, workers: null };

/** What ends when the person leaves or dissolves the room. Never fails. */
export async function readWorkOfOwnAgents(loadMembers: LoadMembers): Promise<OpenWork> {
  const members = await inTime(loadMembers());
  return members && !members.dropped ? readWorkInRoom(members) : UNKNOWN_WORK;
}

/** Leaves or dissolves the room with `change`. If the members can't be loaded, this fails and nothing is changed. */
export async function changeAndEndWorkOfOwnAgents(
  loadMembers: LoadMembers,
  change: () => Promise<void>,
): Promise<void> {
  const isSignedIn = whileSameAccount();
  const members = await loadMembers().catch((error) => {
    // The person is no longer a member, so neither are their agents. `change` finds this out too.
    if (isRoomUnavailable(error)) return [];
    throw error;
  });
  assertSameAccount({ isSignedIn });
  await changeAndEndWork(members, change);
}
