import * as read from '@/model/read/fields';
import { isRecord } from '@/model/value/isRecord';

/** A named agent in a room. The place stays the same when the agent gets a new session in this room. */
export interface ChatPlace {
  roomId: string;
  agentIdentityId: string;
  /** Missing until the agent's session in the room is known. */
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
