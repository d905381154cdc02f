import type { Machine } from '@/model/machine';
import { SESSION_SYNC_DATA_EPOCH, SESSION_SYNC_PROTOCOL_VERSION } from '@/model/sessionSync';
import type { SqlValue } from '@/platform/database/types';
import { machineColumns } from '@/storage/sessionIndexSchema';

type MachineColumn = keyof typeof machineColumns;

export type MachineRow = Record<MachineColumn, SqlValue> & {
  id: string;
  name: string;
  os: string;
  agentList: string;
  agents: string | null;
  lastSeen: string;
  cliVersion: string | null;
  sessionSyncCapabilities: string | null;
  daemonInstallationId: string | null;
  remoteAccessDisabledAt: string | null;
};

/** The row's values in column order. */
export function machineToRow(machine: Machine): SqlValue[] {
  const values: Record<MachineColumn, SqlValue> = {
    id: machine.id,
    name: machine.name,
    os: machine.os,
    agentList: JSON.stringify(machine.agentList ?? []),
    agents: machine.agents ? JSON.stringify(machine.agents) : null,
    paired: machine.paired ? 1 : 0,
    online: machine.online ? 1 : 0,
    lastSeen: machine.lastSeen || new Date().toISOString(),
    cliVersion: machine.cliVersion ?? null,
    autoUpgrade: machine.autoUpgrade === 'patch' ? 'patch' : 'none',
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
export function machineFromRow(row: MachineRow): Machine {
  return {
    id: row.id,
    name: row.name,
    os: row.os,
    agentList: JSON.parse(row.agentList),
    paired: row.paired === 1,
    online: row.online === 1,
    lastSeen: row.lastSeen,
    autoUpgrade: row.autoUpgrade === 'patch' ? 'patch' : 'none',
    remoteAccessDisabledAt: row.remoteAccessDisabledAt,
    ...(row.agents && { agents: JSON.parse(row.agents) }),
    ...(row.cliVersion && { cliVersion: row.cliVersion }),
    ...(row.sessionSyncProtocolVersion === SESSION_SYNC_PROTOCOL_VERSION && {
      sessionSyncProtocolVersion: SESSION_SYNC_PROTOCOL_VERSION,
    }),
    ...(row.sessionSyncDataEpoch === SESSION_SYNC_DATA_EPOCH && {
      sessionSyncDataEpoch: SESSION_SYNC_DATA_EPOCH,
    }),
    ...(row.sessionSyncCapabilities && {
      sessionSyncCapabilities: JSON.parse(row.sessionSyncCapabilities),
    }),
    ...(row.daemonInstallationId && { daemonInstallationId: row.daemonInstallationId }),
  };
}
