import * as read from '@/model/read/fields';
import { isRecord } from '@/model/value/isRecord';

/** Where an agent works for a person, whichever session it has there at the time. */
export interface ChatPlace {
  roomId: string;
  agentIdentityId: string;
  machineId: string;
}

export function parseChatPlace(value: unknown): ChatPlace | undefined {
  if (!isRecord(value)) return undefined;
  const roomId = read.nonEmptyText(value.roomId);
  const agentIdentityId = read.nonEmptyText(value.agentIdentityId);
  const machineId = read.nonEmptyText(value.machineId);
  if (!roomId || !agentIdentityId || !machineId) return undefined;
  return { roomId, agentIdentityId, machineId };
}
