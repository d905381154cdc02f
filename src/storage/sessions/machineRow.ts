import type { Machine } from '@/model/machine/machine';
import {
  type MachineStatus,
  machineStatusColumns,
  machineStatusFields,
  reportedStatus,
} from '@/model/machine/machineStatus';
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

const statusColumns = Object.keys(machineStatusColumns) as (keyof typeof machineStatusColumns)[];

/** Lists are stored as JSON, and flags as numbers. */
function toColumn(value: Machine[MachineColumn]): SqlValue {
  if (typeof value === 'boolean') return Number(value);
  return Array.isArray(value) ? JSON.stringify(value) : (value ?? null);
}

/** The row's values in column order. */
export function machineToRow(machine: Machine): SqlValue[] {
  const values = { ...machine, lastSeen: machine.lastSeen || new Date().toISOString() };
  return (Object.keys(machineColumns) as MachineColumn[]).map((column) => toColumn(values[column]));
}

/** The columns that a status report changes, by name. */
export function statusToColumns(status: MachineStatus): Record<string, SqlValue> {
  const reported = reportedStatus(status);
  const changed = statusColumns.filter((column) => column in reported);
  return Object.fromEntries(changed.map((column) => [column, toColumn(reported[column])]));
}

/**
 * Reverses `toColumn`. A column may contain a plain value, JSON or a flag. Each of the three readings is
 * passed to the field's reader, and the first that the reader accepts is used.
 */
const statusFromRow = (row: MachineRow) =>
  Object.fromEntries(
    statusColumns.map((column) => {
      const stored = row[column];
      const forms = [stored, fromJson(stored), stored === null ? null : stored === 1];
      return [column, forms.find((value) => machineStatusFields[column](value) !== undefined)];
    }),
  );

/** Leaves out the machine's sync protocol or data epoch if this app doesn't know it. */
export const machineFromRow = (row: MachineRow): Machine | undefined =>
  readMachine({
    ...row,
    ...statusFromRow(row),
    agentList: fromJson(row.agentList),
    agents: fromJson(row.agents),
    paired: row.paired === 1,
    online: row.online === 1,
    sessionSyncProtocolVersion: oneOf(SESSION_SYNC_PROTOCOL_VERSION)(
      row.sessionSyncProtocolVersion,
    ),
    sessionSyncDataEpoch: oneOf(SESSION_SYNC_DATA_EPOCH)(row.sessionSyncDataEpoch),
  });
