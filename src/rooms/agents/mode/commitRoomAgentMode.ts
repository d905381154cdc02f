import type { RoomActivationMode, RoomMember } from '@/model/room/room';
import { assertSameAccount } from '@/rooms/agents/assertSameAccount';
import { canChangeRoomAgentMode } from './workModes';

export interface ModeCommit {
  accountId: string;
  memberId: string;
  agentIdentityId: string;
  sessionId: string;
  /** The mode that was shown when the person chose another. */
  original: RoomActivationMode;
  desired: RoomActivationMode;
}

interface Ports {
  /** Whether the account of the change is still signed in. */
  isSignedIn(): boolean;
  read(): Promise<readonly RoomMember[]>;
  update(mode: RoomActivationMode): Promise<unknown>;
}

export const MODE_CONFLICT = 'agent_mode_conflict';

/**
 * Saves the mode. Rejects if another device has changed the mode meanwhile. Resolves to false if the
 * desired mode was already set.
 */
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
