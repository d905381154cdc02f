import type { ChatQueueSnapshot } from '@/model/chatMessage';
import type { RelayEventFrame } from '@/model/relayFrame';
import type { SessionActivity, SessionUserState } from '@/model/session';
import type { MachineUpgradeEvent } from '@/model/stores/machinesStore';
import type { MachineAgentsEvent, MachineStatusEvent } from '@/sync/engine/machineInventory';
import type { SessionReport } from '@/sync/engine/mergeReportedSession';
import type { DeletionNotice } from '@/sync/engine/sessionDeletions';

/** The relay events that the engine acts on. */
export type SyncEvent =
  | { event: 'session.update'; payload: { session: SessionReport } }
  | { event: 'session.delete'; payload: { sessionId: string } & DeletionNotice }
  | {
      event: 'session.user-state';
      payload: { sessionId: string; userState?: SessionUserState | null };
    }
  | { event: 'session.activity'; payload: { sessionId: string; activity?: SessionActivity | null } }
  | { event: 'session.queue.update'; payload: { queue: ChatQueueSnapshot } }
  | { event: 'machine.removed'; payload: { machineId?: string } }
  | { event: 'machine.status'; payload: MachineStatusEvent }
  | { event: 'machine.agents'; payload: MachineAgentsEvent }
  | { event: 'upgrade'; payload: MachineUpgradeEvent };

const names = (record: unknown, field: string): boolean => {
  const id = (record as Record<string, unknown> | null | undefined)?.[field];
  return typeof id === 'string' && id !== '';
};

function namesItsSubject(event: string, payload: Record<string, unknown>): boolean {
  switch (event) {
    case 'session.update':
      return names(payload.session, 'id');
    case 'session.queue.update':
      return names(payload.queue, 'sessionId');
    case 'session.delete':
    case 'session.user-state':
    case 'session.activity':
      return names(payload, 'sessionId');
    case 'machine.status':
    case 'machine.agents':
    case 'upgrade':
      return names(payload, 'machineId');
    default:
      return event === 'machine.removed';
  }
}

/** Null for other events, and for those that don't say what they are about. */
export function parseSyncEvent({ event, payload = {} }: RelayEventFrame): SyncEvent | null {
  return namesItsSubject(event, payload) ? ({ event, payload } as SyncEvent) : null;
}
