import { line } from '@/model/read/fields';
import type { Session } from '@/model/session/session';
import { toMs } from '@/model/text/time';
import type { SqlValue, Statements } from '@/platform/database/types';
import { sessionColumns } from '@/storage/sessions/sessionIndexSchema';
import { noteMachines } from '@/storage/sessions/sessionMachines';

type SessionColumn = keyof typeof sessionColumns;

const columnNames = Object.keys(sessionColumns) as SessionColumn[];

const toJson = (value: unknown): string | null => (value == null ? null : JSON.stringify(value));

/** For flags that the service may leave out. */
const fromFlag = (flag: boolean | undefined): SqlValue =>
  flag === undefined ? null : Number(flag);
const toFlag = (value: unknown): boolean | undefined => (value === null ? undefined : value === 1);

/** The column number of the first required value that is missing; -1 if all are there. */
export const missingSessionValue = (session: Session): number =>
  columnNames.findIndex(
    (column) =>
      (column === 'id' || column === 'machineId' || column === 'userId') && session[column] == null,
  );

/** The row's values in column order. */
export function sessionToRow(session: Session): SqlValue[] {
  const now = new Date().toISOString();
  const values: Record<SessionColumn, SqlValue> = {
    id: session.id,
    agentIdentityId: session.agentIdentityId ?? null,
    machineId: session.machineId,
    userId: session.userId,
    agentType: session.agentType ?? 'claude',
    agentSessionId: session.agentSessionId ?? null,
    sourceMode: session.sourceMode ?? null,
    modelId: session.modelId ?? null,
    modelSource: session.modelSource ?? 'session',
    agentDefaultModelId: session.agentDefaultModelId ?? null,
    agentSystemPrompt: session.agentSystemPrompt ?? null,
    title: session.title ?? '',
    status: session.status ?? 'active',
    workDir: session.workDir ?? '',
    lastMessagePreview: session.lastMessagePreview ?? null,
    lastMessagePreviewMessageId: session.lastMessagePreviewMessageId ?? null,
    lastMessagePreviewAt: session.lastMessagePreviewAt ?? null,
    lastVisibleEventAt: session.lastVisibleEventAt ?? null,
    lastUserMessageAt: session.lastUserMessageAt ?? null,
    lastActivityAt: session.lastActivityAt || session.updatedAt || now,
    deletedAt: session.deletedAt ?? null,
    createdAt: session.createdAt || now,
    updatedAt: session.updatedAt || now,
    machineName: session.machineName ?? null,
    userState: toJson(session.userState),
    activity: toJson(session.activity && { ...session.activity, heardAt: undefined }),
    externalChannel: toJson(session.externalChannel),
    bodyStorageMode: session.bodyStorageMode ?? 'machine_local',
    localReady: session.localReady ? 1 : 0,
    bodyRevision: session.bodyRevision ?? 0,
    indexRevision: session.indexRevision ?? 0,
    lastBodyCommittedAt: session.lastBodyCommittedAt ?? null,
    titleSource: session.titleSource ?? 'first_user_fallback',
    titleRevision: session.titleRevision ?? 0,
    titleLockedByUser: session.titleLockedByUser ? 1 : 0,
    titleOriginEventId: session.titleOriginEventId ?? null,
    firstAvailableSeq: session.firstAvailableSeq ?? null,
    visibleMessageCount: session.visibleMessageCount ?? 0,
    lastVisibleMessageId: session.lastVisibleMessageId ?? null,
    attentionCount: session.attentionCount ?? 0,
    lastAttentionId: session.lastAttentionId ?? null,
    deletionRevision: session.deletionRevision ?? 0,
    localCreationState: session.localCreationState ?? null,
    sessionMode: session.sessionMode ?? null,
    managerConfig: toJson(session.managerConfig),
    nativeSessionVisibility: session.nativeSessionVisibility === 'internal' ? 'internal' : 'user',
    canManage: fromFlag(session.canManage),
    sharedMachineSession: fromFlag(session.sharedMachineSession),
    ownerName: session.ownerName ?? null,
    ownerPhone: session.ownerPhone ?? null,
    ownerEmail: session.ownerEmail ?? null,
  };
  return columnNames.map((column) => values[column]);
}

/** The position of each column in a row. The value after the columns is described in `sessionQueries.ts`. */
const at = Object.fromEntries(columnNames.map((name, index) => [name, index])) as Record<
  SessionColumn,
  number
>;
const STORED_USER_MESSAGE_AT = columnNames.length;

/**
 * A start reads thousands of rows. A loop over the columns would take a phone several times as long as this
 * list of fields. The values were validated before they were stored, but this device may have stored endless titles before
 * they were cut. The compiler reports a missing column.
 */
function sessionFromRow(row: readonly unknown[]): Session {
  const managerConfig = row[at.managerConfig] as Session['managerConfig'];
  const session = {
    id: row[at.id],
    agentIdentityId: row[at.agentIdentityId],
    machineId: row[at.machineId],
    userId: row[at.userId],
    agentType: row[at.agentType],
    agentSessionId: row[at.agentSessionId],
    sourceMode: row[at.sourceMode],
    modelId: row[at.modelId],
    modelSource: row[at.modelSource] === 'agent' ? 'agent' : 'session',
    agentDefaultModelId: row[at.agentDefaultModelId],
    agentSystemPrompt: row[at.agentSystemPrompt],
    title: line(row[at.title]),
    status: row[at.status],
    workDir: row[at.workDir] ?? '',
    lastMessagePreview: line(row[at.lastMessagePreview]) ?? null,
    lastMessagePreviewMessageId: row[at.lastMessagePreviewMessageId],
    lastMessagePreviewAt: row[at.lastMessagePreviewAt],
    lastVisibleEventAt: row[at.lastVisibleEventAt],
    lastUserMessageAt: row[at.lastUserMessageAt] || null,
    lastActivityAt: row[at.lastActivityAt] || row[at.updatedAt],
    deletedAt: row[at.deletedAt],
    createdAt: row[at.createdAt],
    updatedAt: row[at.updatedAt],
    machineName: row[at.machineName],
    userState: row[at.userState],
    activity: row[at.activity],
    externalChannel: row[at.externalChannel],
    bodyStorageMode: row[at.bodyStorageMode] === 'machine_local' ? 'machine_local' : undefined,
    localReady: row[at.localReady] === 1,
    bodyRevision: row[at.bodyRevision],
    indexRevision: row[at.indexRevision],
    lastBodyCommittedAt: row[at.lastBodyCommittedAt],
    titleSource: row[at.titleSource],
    titleRevision: row[at.titleRevision],
    titleLockedByUser: row[at.titleLockedByUser] === 1,
    titleOriginEventId: row[at.titleOriginEventId],
    firstAvailableSeq: row[at.firstAvailableSeq],
    visibleMessageCount: row[at.visibleMessageCount],
    lastVisibleMessageId: row[at.lastVisibleMessageId],
    attentionCount: row[at.attentionCount],
    lastAttentionId: row[at.lastAttentionId],
    deletionRevision: row[at.deletionRevision],
    localCreationState: row[at.localCreationState] ?? undefined,
    sessionMode: row[at.sessionMode] ?? undefined,
    managerConfig,
    nativeSessionVisibility: row[at.nativeSessionVisibility] ?? 'user',
    canManage: toFlag(row[at.canManage]),
    sharedMachineSession: toFlag(row[at.sharedMachineSession]),
    ownerName: row[at.ownerName],
    ownerPhone: row[at.ownerPhone],
    ownerEmail: row[at.ownerEmail],
    managerDefaultWorkerAgentType: managerConfig?.defaultWorkerAgentType ?? null,
    managerDefaultWorkerModelId: managerConfig?.defaultWorkerModelId ?? null,
  } satisfies Record<SessionColumn, unknown> & Record<string, unknown> as Session;
  // The conversation on the phone may have a newer message of the user than the service's record.
  const storedUserMessageAt = Number(row[STORED_USER_MESSAGE_AT]);
  if (storedUserMessageAt > toMs(session.lastUserMessageAt)) {
    // For a number that is no time, `toJSON` returns null, and `toISOString` would throw.
    session.lastUserMessageAt = new Date(storedUserMessageAt).toJSON() ?? session.lastUserMessageAt;
  }
  return session;
}

/** Runs a query of `sessionQueries.ts`. */
export async function findSessions(
  statements: Pick<Statements, 'get'>,
  ...query: Parameters<Statements['get']>
): Promise<Session[]> {
  const found = await statements.get<{ packed: string }>(...query);
  const rows: unknown[][] = JSON.parse(found?.packed ?? '[]');
  const sessions = rows.map(sessionFromRow);
  noteMachines(sessions);
  return sessions;
}
