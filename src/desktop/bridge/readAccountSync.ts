import type { ListAnswers } from '@/model/account/listAnswers';
import type { Machine } from '@/model/machine/machine';
import type { Project } from '@/model/project/project';
import * as read from '@/model/read/fields';
import { readMachine } from '@/model/read/readMachine';
import { readProject } from '@/model/read/readProject';
import { readSession } from '@/model/read/readSession';
import type { RelayConnectivitySnapshot } from '@/model/relay/relayConnectivity';
import type { Session } from '@/model/session/session';
import { isRecord } from '@/model/value/isRecord';

export type DesktopAccountPhase =
  'signed-out' | 'offline' | 'connecting' | 'syncing' | 'ready' | 'blocked';

export interface DesktopAccountStatus {
  phase: DesktopAccountPhase;
  /** Whether the service has answered with the list of machines. */
  remoteResolved: boolean;
  /** The state of each list: awaited, failed or answered. Missing from older hosts. */
  lists?: ListAnswers;
  connectivity: RelayConnectivitySnapshot | null;
}

export interface DesktopAccountSnapshot {
  revision: number;
  accountId: string | null;
  status: DesktopAccountStatus;
  sessions: Session[];
  machines: Machine[];
  projects: Project[];
}

const EVENT_TYPES = [
  'status',
  'room-revision',
  'agent-revision',
  'sessions',
  'session-upsert',
  'session-batch',
  'session-delete',
  'machines',
  'machine-status',
  'machine-agents',
  'projects',
  'session-queue',
  'relay-event',
] as const;

export type DesktopAccountEventType = (typeof EVENT_TYPES)[number];

export interface DesktopAccountSyncEvent {
  revision: number;
  accountId: string | null;
  type: DesktopAccountEventType;
  /** Validated if `VALUE_READERS` has the event's type. Otherwise `accountProjection` validates the value. */
  value: unknown;
}

const revision: read.Reader<number> = (value) => {
  const number = read.count(value);
  return number === 0 ? undefined : number;
};

const time = read.nullable((value) =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : undefined,
);
const shortText = read.nullable((value) =>
  typeof value === 'string' && value.length <= 256 ? value : undefined,
);

const connectivityFields: read.Fields<RelayConnectivitySnapshot> = {
  phase: read.needed(read.oneOf('connecting', 'connected', 'recovering', 'blocked', 'offline')),
  reason: read.needed(
    read.oneOf(
      'initial_connect',
      'network_offline',
      'transient_transport',
      'server_unavailable',
      'auth_required',
      'version_unsupported',
      'permission_revoked',
      'machine_unavailable',
      'unknown',
    ),
  ),
  closeCode: read.needed(read.nullable(read.count)),
  closeReason: read.needed(shortText),
  retryable: read.needed(read.flag),
  retryAttempt: read.needed(read.count),
  nextRetryAt: read.needed(time),
  disconnectedAt: read.needed(time),
  lastConnectedAt: read.needed(time),
  connectionId: read.needed(shortText),
};

const readConnectivityFields = read.record(connectivityFields);
const connectivitySize = Object.keys(connectivityFields).length;

/**
 * Rejects a value with missing or unknown fields: it comes from another version of the host, where
 * the same fields may have another meaning.
 */
const readConnectivity: read.Reader<RelayConnectivitySnapshot> = (value) =>
  isRecord(value) && Object.keys(value).length === connectivitySize
    ? readConnectivityFields(value)
    : undefined;

const answer = read.needed(read.oneOf('awaited', 'failed', 'refused', 'answered'));

const readStatusFields = read.record<DesktopAccountStatus>({
  phase: read.needed(
    read.oneOf('signed-out', 'offline', 'connecting', 'syncing', 'ready', 'blocked'),
  ),
  remoteResolved: read.needed(read.flag),
  lists: read.record<ListAnswers>({
    machines: answer,
    projects: answer,
    sessions: answer,
    rooms: answer,
    agents: answer,
  }),
  connectivity: read.needed(read.nullable(readConnectivity)),
});

const readAccountStatus: read.Reader<DesktopAccountStatus> = (value) => {
  const status = readStatusFields(value);
  if (!status) return undefined;
  const { phase, connectivity } = status;
  const isConsistent =
    (phase !== 'ready' || connectivity?.phase === 'connected') &&
    (phase !== 'blocked' || connectivity?.phase === 'blocked') &&
    (phase !== 'signed-out' || connectivity === null);
  return isConsistent ? status : undefined;
};

/** Rejects the whole list if one record is unreadable. Otherwise that record would seem to be deleted. */
const wholeList =
  <Item>(reader: read.Reader<Item>): read.Reader<Item[]> =>
  (value) => {
    const items = read.listOf(reader)(value);
    return items && items.length === (value as unknown[]).length ? items : undefined;
  };

export const readSessions = wholeList(readSession);
export const readMachines = wholeList(readMachine);
export const readProjects = wholeList(readProject);

/** Validates everything except the records in the lists, which `accountProjection` validates. */
export function isAccountSnapshot(value: unknown): value is DesktopAccountSnapshot {
  return (
    isRecord(value) &&
    revision(value.revision) !== undefined &&
    readAccountStatus(value.status) !== undefined &&
    Array.isArray(value.sessions) &&
    Array.isArray(value.machines) &&
    Array.isArray(value.projects)
  );
}

const ROOM_SCOPES = ['inventory', 'members', 'messages', 'attachments'];

export interface DesktopRoomRevision {
  roomId: string | null;
  scopes: string[];
}

const readRoomRevision: read.Reader<DesktopRoomRevision> = (value) => {
  if (!isRecord(value)) return undefined;
  const { roomId, scopes } = value;
  if (roomId !== null && typeof roomId !== 'string') return undefined;
  if (!Array.isArray(scopes) || scopes.length === 0) return undefined;
  return scopes.every((scope) => ROOM_SCOPES.includes(scope)) ? { roomId, scopes } : undefined;
};

const VALUE_READERS: Partial<Record<DesktopAccountEventType, read.Reader<unknown>>> = {
  status: readAccountStatus,
  'room-revision': readRoomRevision,
  // A revision always concerns all agents, so `agentId` must be null.
  'agent-revision': (value) =>
    isRecord(value) && value.agentId === null ? { agentId: null } : undefined,
};

export const readAccountEvent: read.Reader<DesktopAccountSyncEvent> = (event) => {
  if (!isRecord(event)) return undefined;
  const type = read.oneOf(...EVENT_TYPES)(event.type);
  const number = revision(event.revision);
  const accountId = read.nullable(read.text)(event.accountId);
  if (!type || number === undefined || accountId === undefined) return undefined;
  const readValue = VALUE_READERS[type];
  const value = readValue ? readValue(event.value) : event.value;
  if (readValue && value === undefined) return undefined;
  return { revision: number, accountId, type, value };
};
