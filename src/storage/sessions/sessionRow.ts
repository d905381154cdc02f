import { readSession } from '@/model/read/readSession';
import type { Session } from '@/model/session/session';
import type { SqlValue } from '@/platform/database/types';
import { fromJson } from '@/storage/database/fromJson';
import { sessionColumns } from '@/storage/sessions/sessionIndexSchema';

type SessionColumn = keyof typeof sessionColumns;

const columnNames = Object.keys(sessionColumns) as SessionColumn[];

export interface SessionRow {
  packed: string;
}

const toJson = (value: unknown): string | null => (value == null ? null : JSON.stringify(value));

/** The position of the first value that a row cannot do without, -1 when all are there. */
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

/** Copies of one object share their layout, which makes thousands of them several times faster. */
const BLANK: Record<string, unknown> = Object.fromEntries(
  [...columnNames, 'managerDefaultWorkerAgentType', 'managerDefaultWorkerModelId'].map((name) => [
    name,
    null,
  ]),
);

export function sessionFromRow({ packed }: SessionRow): Session | undefined {
  const values: SqlValue[] = JSON.parse(packed);
  const row = { ...BLANK };
  columnNames.forEach((column, index) => {
    row[column] = values[index];
  });
  row.userState = fromJson(row.userState);
  row.activity = fromJson(row.activity);
  row.externalChannel = fromJson(row.externalChannel);
  row.managerConfig = fromJson(row.managerConfig);
  row.localReady = row.localReady === 1;
  row.titleLockedByUser = row.titleLockedByUser === 1;
  if (row.bodyStorageMode !== 'machine_local') row.bodyStorageMode = null;

  const session = readSession(row);
  if (!session) return undefined;
  session.modelSource ??= 'session';
  session.lastActivityAt ||= session.updatedAt;
  session.nativeSessionVisibility ??= 'user';
  session.managerDefaultWorkerAgentType = session.managerConfig?.defaultWorkerAgentType ?? null;
  session.managerDefaultWorkerModelId = session.managerConfig?.defaultWorkerModelId ?? null;
  return session;
}

export const sessionsFromRows = (rows: readonly SessionRow[]): Session[] =>
  rows.map(sessionFromRow).filter((session) => session !== undefined);
