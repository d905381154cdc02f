import type { RoomActivationMode, RoomMember } from '@/model/room/room';
import { assertSameAccount } from '@/rooms/agents/assertSameAccount';
import { canChangeRoomAgentMode } from './workModes';

export interface ModeCommit {
  accountId: string;
  memberId: string;
  agentIdentityId: string;
  sessionId: string;
  /** The mode that the person saw when choosing. */
  original: RoomActivationMode;
  desired: RoomActivationMode;
}

interface Ports {
  /** Whether the commit's account is still the one signed in. */
  isSignedIn(): boolean;
  read(): Promise<readonly RoomMember[]>;
  update(mode: RoomActivationMode): Promise<unknown>;
}

export const MODE_CONFLICT = 'agent_mode_conflict';

/** Changes the mode unless another device has done so meanwhile. Gives whether it had to ask. */
export async function commitRoomAgentMode(commit: ModeCommit, ports: Ports): Promise<boolean> {
  const { original, desired } = commit;
  assertSameAccount(ports);
  if (desired === original) return false;
  const member = (await ports.read()).find(({ id }) => id === commit.memberId);
  assertSameAccount(ports);
  if (
    !canChangeRoomAgentMode(member, commit.accountId) ||
    member?.agentIdentityId !== commit.agentIdentityId ||
    member.ownBinding?.kivoSessionId !== commit.sessionId
  ) {
    throw new Error('room_agent_binding_unavailable');
  }
  const actual = member.ownBinding.activationMode;
  if (actual === desired) return false;
  if (actual !== original) throw new Error(MODE_CONFLICT);
  await ports.update(desired);
  assertSameAccount(ports);
  return true;
}
