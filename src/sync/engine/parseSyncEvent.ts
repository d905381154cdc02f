import { machineStatusFields } from '@/model/machine/machineStatus';
import type { ChatQueueSnapshot } from '@/model/message/chatMessage';
import * as read from '@/model/read/fields';
import { machineAgentsFields } from '@/model/read/readMachine';
import { readQueue } from '@/model/read/readQueue';
import { readActivity, readSessionReport, readUserState } from '@/model/read/readSession';
import type { RelayEventFrame } from '@/model/relay/relayFrame';
import type { SessionActivity, SessionReport, SessionUserState } from '@/model/session/session';
import type { MachineUpgradeEvent } from '@/model/stores/machinesStore';
import type { MachineAgentsEvent, MachineStatusEvent } from '@/sync/engine/machineInventory';
import { type DeletionNotice, deletionNoticeFields } from '@/sync/engine/sessionDeletions';

/**
 * A missing state, or null, clears the stored state. If the state is unreadable, the whole event is dropped.
 */
const stateOrNone = <State>(reader: read.Reader<State>) =>
  read.needed((value) => (value == null ? null : reader(value)));

const PAYLOADS = {
  'session.update': read.record<{ session: SessionReport }>({
    session: read.needed(readSessionReport),
  }),
  'session.delete': read.record<{ sessionId: string } & DeletionNotice>({
    ...deletionNoticeFields,
    sessionId: read.id,
  }),
  'session.user-state': read.record<{ sessionId: string; userState: SessionUserState | null }>({
    sessionId: read.id,
    userState: stateOrNone(readUserState),
  }),
  'session.activity': read.record<{ sessionId: string; activity: SessionActivity | null }>({
    sessionId: read.id,
    activity: stateOrNone(readActivity),
  }),
  'session.queue.update': read.record<{ queue: ChatQueueSnapshot }>({
    queue: read.needed(readQueue),
  }),
  'machine.removed': read.record<{ machineId?: string }>({ machineId: read.nonEmptyText }),
  'machine.status': read.record<MachineStatusEvent>({
    ...machineStatusFields,
    machineId: read.id,
    online: read.needed(read.flag),
    lastSeen: (value) => Number(read.number(value) ?? read.text(value)) || 0,
  }),
  'machine.agents': read.record<MachineAgentsEvent>({ ...machineAgentsFields, machineId: read.id }),
  upgrade: read.record<MachineUpgradeEvent>({
    machineId: read.id,
    state: read.textOrEmpty,
    from: read.text,
    to: read.text,
    reason: read.text,
    error: read.text,
    version: read.text,
    progress: read.number,
  }),
};

type EventName = keyof typeof PAYLOADS;

/** The relay events that the engine acts on. */
type SyncEvent = {
  [Name in EventName]: { event: Name; payload: NonNullable<ReturnType<(typeof PAYLOADS)[Name]>> };
}[EventName];

const isEventName = (event: string): event is EventName => Object.hasOwn(PAYLOADS, event);

const readPayload = ({ event, payload = {} }: RelayEventFrame) =>
  isEventName(event) ? PAYLOADS[event](payload) : undefined;

/** Returns null for other events, and for events without the values that they need. */
export function parseSyncEvent(frame: RelayEventFrame): SyncEvent | null {
  const { event } = frame;
  const payload = readPayload(frame);
  if (payload) return { event, payload } as SyncEvent;
  if (isEventName(event)) console.warn(`[read] dropped the event ${event}`);
  return null;
}

/** The machine or the session that an event is about. Empty for events on which the engine does not act. */
export function subjectOf(frame: RelayEventFrame): { machineId?: string; sessionId?: string } {
  const payload = readPayload(frame) ?? {};
  if ('session' in payload) {
    const { id: sessionId, machineId } = payload.session;
    return { machineId, sessionId };
  }
  return 'queue' in payload ? { sessionId: payload.queue.sessionId } : payload;
}
