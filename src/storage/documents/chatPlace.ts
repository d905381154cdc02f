import * as read from '@/model/read/fields';
import { isRecord } from '@/model/value/isRecord';

/** Where an agent works for a person, whichever session it has there at the time. */
export interface ChatPlace {
  roomId: string;
  agentIdentityId: string;
  /** Known as soon as the session is. */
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
