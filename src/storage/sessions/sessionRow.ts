import * as read from '@/model/read/fields';
import { sessionFields } from '@/model/read/readSession';
import type { Session } from '@/model/session/session';
import { toMs } from '@/model/text/time';
import type { SqlValue, Statements } from '@/platform/database/types';
import { sessionColumns } from '@/storage/sessions/sessionIndexSchema';

type SessionColumn = keyof typeof sessionColumns;

const columnNames = Object.keys(sessionColumns) as SessionColumn[];

const toJson = (value: unknown): string | null => (value == null ? null : JSON.stringify(value));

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
    activity: toJson(session.activity),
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
  };
  return columnNames.map((column) => values[column]);
}

const flag = (value: unknown): boolean => value === 1;

/**
 * These two fields have no column: `sessionFromRow` takes them from `managerConfig`. `readRow` creates each
 * record with both fields, because adding a field to a large object later makes the script engine copy it.
 */
const managerDefaults = ['managerDefaultWorkerAgentType', 'managerDefaultWorkerModelId'] as const;

const readRow = read.row<Session>([...columnNames, ...managerDefaults], {
  ...sessionFields,
  managerDefaultWorkerAgentType: read.orNull(read.text),
  managerDefaultWorkerModelId: read.orNull(read.text),
  modelSource: read.orElse(read.oneOf('session', 'agent'), 'session'),
  bodyStorageMode: read.oneOf('machine_local'),
  localReady: flag,
  titleLockedByUser: flag,
  nativeSessionVisibility: read.orElse(read.oneOf('user', 'internal'), 'user'),
});

function sessionFromRow(values: unknown[]): Session | undefined {
  const storedUserMessageAt = Number(values.pop());
  const session = readRow(values);
  if (!session) return undefined;
  session.lastActivityAt ||= session.updatedAt;
  // The conversation on the phone may have a newer message of the user than the service's record.
  if (storedUserMessageAt > toMs(session.lastUserMessageAt)) {
    // For a number that is no time, `toJSON` returns null, and `toISOString` would throw.
    session.lastUserMessageAt = new Date(storedUserMessageAt).toJSON() ?? session.lastUserMessageAt;
  }
  session.managerDefaultWorkerAgentType = session.managerConfig?.defaultWorkerAgentType ?? null;
  session.managerDefaultWorkerModelId = session.managerConfig?.defaultWorkerModelId ?? null;
  return session;
}

/** Runs a query of `sessionQueries.ts`. */
export async function findSessions(
  statements: Pick<Statements, 'get'>,
  ...query: Parameters<Statements['get']>
): Promise<Session[]> {
  const found = await statements.get<{ packed: string | null }>(...query);
  const rows: unknown[][] = JSON.parse(found?.packed ?? '[]');
  return rows.map(sessionFromRow).filter((session) => session !== undefined);
}
