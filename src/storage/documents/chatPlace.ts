import * as read from '@/model/read/fields';
import { isRecord } from '@/model/value/isRecord';

/** An agent's place in a room. It stays the same when the agent gets a new session there. */
export interface ChatPlace {
  roomId: string;
  agentIdentityId: string;
  /** Unknown until the agent's session there is known. */
  machineId?: string;
}

export function parseChatPlace(value: unknown): ChatPlace | undefined {
  if (!isRecord(value)) return undefined;
  const roomId = read.nonEmptyText(value.roomId);
  const agentIdentityId = read.nonEmptyText(value.agentIdentityId);
  const machineId = read.nonEmptyText(value.machineId);
  if (!roomId || !agentIdentityId) return undefined;
  return { roomId, agentIdentityId, ...(machineId && { machineId }) };
}
