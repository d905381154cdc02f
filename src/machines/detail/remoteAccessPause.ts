import { isMachineOwner } from '@/machines/presence/machineOwnership';
import { errorMessage } from '@/model/failure/errorMessage';
import type { Machine } from '@/model/machine/machine';
import { nonEmptyText } from '@/model/read/fields';
import { isRecord } from '@/model/value/isRecord';

export const canPauseMachineRemoteAccess = (
  machine: Pick<Machine, 'role' | 'online' | 'remoteAccessDisabledAt'>,
): boolean => isMachineOwner(machine) && machine.online && !machine.remoteAccessDisabledAt;

/** The daemon is older than pausing. */
export const isRemoteAccessPauseUnsupported = (error: unknown): boolean =>
  /Unknown method: machine\.remote-access\.pause|upgrade_required/.test(errorMessage(error));

/** When the machine paused. Without a time, nobody knows that it has. */
export function parseRemoteAccessPauseAcknowledgement(payload: unknown): string | null {
  const time = isRecord(payload) ? nonEmptyText(payload.remoteAccessDisabledAt) : undefined;
  return time && !Number.isNaN(Date.parse(time)) ? time : null;
}
