import type { Machine } from '@/model/machine/machine';
import { oneOf } from '@/model/read/fields';
import { readMachine } from '@/model/read/readMachine';
import {
  SESSION_SYNC_DATA_EPOCH,
  SESSION_SYNC_PROTOCOL_VERSION,
} from '@/model/session/sessionSync';
import type { SqlValue } from '@/platform/database/types';
import { fromJson } from '@/storage/database/fromJson';
import { machineColumns } from '@/storage/sessions/sessionIndexSchema';

type MachineColumn = keyof typeof machineColumns;

export type MachineRow = Record<MachineColumn, SqlValue>;

/** The row's values in column order. */
export function machineToRow(machine: Machine): SqlValue[] {
  const values: Record<MachineColumn, SqlValue> = {
    id: machine.id,
    name: machine.name,
    os: machine.os,
    agentList: JSON.stringify(machine.agentList),
    agents: machine.agents ? JSON.stringify(machine.agents) : null,
    paired: machine.paired ? 1 : 0,
    online: machine.online ? 1 : 0,
    lastSeen: machine.lastSeen || new Date().toISOString(),
    cliVersion: machine.cliVersion ?? null,
    autoUpgrade: machine.autoUpgrade,
    sessionSyncProtocolVersion: machine.sessionSyncProtocolVersion ?? null,
    sessionSyncDataEpoch: machine.sessionSyncDataEpoch ?? null,
    sessionSyncCapabilities: machine.sessionSyncCapabilities
      ? JSON.stringify(machine.sessionSyncCapabilities)
      : null,
    daemonInstallationId: machine.daemonInstallationId ?? null,
    remoteAccessDisabledAt: machine.remoteAccessDisabledAt ?? null,
  };
  return (Object.keys(machineColumns) as MachineColumn[]).map((column) => values[column]);
}

/** A machine that speaks another protocol or epoch reads back as one that does not tell. */
export const machineFromRow = (row: MachineRow): Machine | undefined =>
  readMachine({
    ...row,
    agentList: fromJson(row.agentList),
    agents: fromJson(row.agents),
    paired: row.paired === 1,
    online: row.online === 1,
    sessionSyncProtocolVersion: oneOf(SESSION_SYNC_PROTOCOL_VERSION)(
      row.sessionSyncProtocolVersion,
    ),
    sessionSyncDataEpoch: oneOf(SESSION_SYNC_DATA_EPOCH)(row.sessionSyncDataEpoch),
    sessionSyncCapabilities: fromJson(row.sessionSyncCapabilities),
  });
