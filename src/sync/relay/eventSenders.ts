import type { RelayEventFrame } from '@/model/relay/relayFrame';
import { machineById } from '@/model/stores/machinesStore';
import { knownMachineOf } from '@/storage/sessions/sessionMachines';
import { subjectOf } from '@/sync/engine/parseSyncEvent';

/**
 * Whether a machine may report on a session: only the machine that has the session. While this device doesn't know which one
 * that is, all of the user's own machines are believed, but none that a colleague has shared. What happens there is also
 * reported by the service.
 */
export function mayReportOn(sessionId: string, machineId: string): boolean {
  const home = knownMachineOf(sessionId);
  if (home) return home === machineId;
  const sender = machineById(machineId);
  return !!sender && sender.role !== 'granted';
}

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
