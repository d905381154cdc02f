import * as read from '@/model/read/fields';

/**
 * The fields that a machine reports about itself: in the service's list of machines, and whenever it comes
 * online or goes offline. To add a field, add a row here: the readers, `Machine`, the store and the
 * database use this table. A field without a `column` is not stored in the database.
 */
const FIELDS = {
  cliVersion: { read: read.text, column: 'TEXT' },
  /** "patch": the machine installs patch releases of its program by itself. */
  autoUpgrade: { read: read.oneOf('none', 'patch'), column: "TEXT NOT NULL DEFAULT 'none'" },
  sessionSyncProtocolVersion: { read: read.count, column: 'INTEGER' },
  sessionSyncDataEpoch: { read: read.count, column: 'INTEGER' },
  sessionSyncCapabilities: { read: read.listOf(read.text), column: 'TEXT' },
  daemonInstallationId: { read: read.text, column: 'TEXT' },
  /** Set while the owner has switched remote access off. The machine then refuses all requests. */
  remoteAccessDisabledAt: { read: read.nullable(read.time), column: 'TEXT' },
  region: { read: read.text },
  updaterProtocolVersion: { read: read.count },
};

type Fields = typeof FIELDS;

type Stored = {
  [Name in keyof Fields as Fields[Name] extends { column: string } ? Name : never]: string;
};

export type MachineStatus = { [Name in keyof Fields]?: ReturnType<Fields[Name]['read']> };

export const machineStatusFields = Object.fromEntries(
  Object.entries(FIELDS).map(([name, field]) => [name, field.read]),
) as { [Name in keyof Fields]: Fields[Name]['read'] };

export const machineStatusColumns = Object.fromEntries(
  Object.entries(FIELDS).flatMap(([name, field]) =>
    'column' in field ? [[name, field.column]] : [],
  ),
) as Stored;

/**
 * Returns only the fields that a report really contains. Older daemons leave some fields out or send them empty;
 * the known values of these fields then stay. `remoteAccessDisabledAt` may also be null, which means that
 * remote access is on again.
 */
export const reportedStatus = (status: MachineStatus): MachineStatus =>
  Object.fromEntries(
    Object.entries(status).filter(([name, value]) => {
      if (name === 'remoteAccessDisabledAt') return value !== undefined;
      return Array.isArray(value) ? value.length > 0 : value != null && value !== '';
    }),
  );
