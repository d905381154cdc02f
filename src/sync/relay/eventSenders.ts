import type { RelayEventFrame } from '@/model/relay/relayFrame';
import { knownMachineOf } from '@/storage/sessions/sessionMachines';
import { getSyncEngine } from '@/sync/engine/engineRegistry';
import { subjectOf } from '@/sync/engine/parseSyncEvent';

/** Whether another machine has the session. */
export const isElsewhere = (sessionId: string, machineId: string): boolean =>
  (knownMachineOf(sessionId) ?? machineId) !== machineId;

/**
 * Whether a machine may report on a session: only the machine that has the session. If this device doesn't know the session,
 * it was created just now, and every machine is believed. But until the service's lists were read, many sessions are unknown.
 * Then no machine is believed, and the lists will show what has happened.
 */
export const mayReportOn = (sessionId: string, machineId: string): boolean =>
  knownMachineOf(sessionId)
    ? !isElsewhere(sessionId, machineId)
    : !!getSyncEngine()?.knowsAllSessions;

/**
 * Whether a machine may send this event. The relay vouches for the sender, but not for what the sender says: the machine
 * may be a colleague's, who has shared it. So a machine may report only on itself and on its own sessions. All other events
 * come from the service, also those about rooms.
 *
 * New messages are checked where they are stored, because one event can have messages of several sessions.
 */
export function maySend(machineId: string, frame: RelayEventFrame): boolean {
  const { machineId: subjectId = machineId, sessionId } = subjectOf(frame);
  if (subjectId !== machineId || frame.event.startsWith('room.')) return false;
  return !sessionId || mayReportOn(sessionId, machineId);
}
