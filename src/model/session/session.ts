import type { SessionTitleSource } from '@/model/session/sessionSync';
import { toMs } from '@/model/text/time';
import { deepEqual } from '@/model/value/deepEqual';

export type RunPhase =
  | 'idle'
  | 'thinking'
  | 'tool_running'
  | 'streaming_text'
  | 'waiting_approval'
  | 'waiting_user_input';

/** The live run of a session, reported by its machine. */
export interface SessionActivity {
  runId: string;
  runPhase: RunPhase;
  toolCallCount?: number;
  /** Absent counts as stoppable. */
  canStop?: boolean;
  updatedAt?: string;
}

/**
 * One user's state of one session. Two read marks are kept as a whole each: `lastReadBodyRevision` with
 * the two visible-message fields, and the two attention fields.
 */
export interface SessionUserState {
  sessionId: string;
  userId: string;
  pinnedAt?: string | null;
  manualUnread?: boolean;
  /** A read change made here that the service has not confirmed yet. */
  readSyncPending?: boolean;
  lastReadAt?: string | null;
  lastReadBodyRevision?: number;
  lastReadVisibleMessageCount?: number;
  lastReadVisibleMessageId?: string | null;
  lastReadAttentionCount?: number;
  lastReadAttentionId?: string | null;
  updatedAt?: string;
}

/** A reply that waits to go out through the session's external chat channel. */
export interface WeChatRpaPendingReply {
  replyId?: string;
  idempotencyKey?: string;
  /** "queued", "sending", "sent_unconfirmed" or a value that this client does not know. */
  status?: string;
  reasonCode?: string;
}

/** The external chat channel that a session answers in. */
export interface SessionExternalChannel {
  /** "wechat-rpa", "feishu", "wecom" … */
  type: string;
  configured?: boolean | null;
  connected?: boolean | null;
  wechatRpaPendingReplies?: WeChatRpaPendingReply[];
  wechatRpaPendingReplyCount?: number;
  wechatRpaRuntimeState?: string;
}

export interface SessionManagerConfig {
  defaultWorkerAgentType: string;
  defaultWorkerModelId: string | null;
}

/**
 * One conversation with one agent in one project on one machine.
 * In an incoming change an absent field keeps the held value and a null one clears it.
 */
export interface Session {
  id: string;
  /** The named agent that owns the session; such sessions are listed under their agent. */
  agentIdentityId?: string | null;
  machineId: string;
  userId: string;
  /** Agent runtime id; "custom:" followed by an id names a custom agent. */
  agentType: string;
  /** The agent's own id of the conversation on the machine. */
  agentSessionId?: string | null;
  sourceMode?: string | null;
  modelId?: string | null;
  /** "agent": the session follows its named agent's default model. */
  modelSource?: 'session' | 'agent';
  agentDefaultModelId?: string | null;
  agentSystemPrompt?: string | null;
  title: string;
  status: string;
  workDir: string;
  /** The three preview fields are one tuple: they change together or not at all. */
  lastMessagePreview?: string | null;
  lastMessagePreviewMessageId?: string | null;
  lastMessagePreviewAt?: string | null;
  lastVisibleEventAt?: string | null;
  lastUserMessageAt?: string | null;
  lastActivityAt: string;
  /** Set on a deleted session, which no list shows. */
  deletedAt?: string | null;
  createdAt: string;
  updatedAt: string;
  machineName?: string | null;
  userState?: SessionUserState | null;
  /** Non-null: the session counts as working. */
  activity?: SessionActivity | null;
  externalChannel?: SessionExternalChannel | null;
  /** Only "machine_local" is known: the machine keeps the conversation, and the phone a copy. */
  bodyStorageMode?: string;
  localReady?: boolean;
  bodyRevision?: number;
  /** Grows with each change of this record. A change with a lower number is an older one. */
  indexRevision?: number;
  lastBodyCommittedAt?: string | null;
  titleSource?: SessionTitleSource;
  titleRevision?: number;
  titleLockedByUser?: boolean;
  titleOriginEventId?: string | null;
  firstAvailableSeq?: number | null;
  visibleMessageCount?: number;
  lastVisibleMessageId?: string | null;
  attentionCount?: number;
  lastAttentionId?: string | null;
  deletionRevision?: number;
  /**
   * "draft": created on this device and unknown to the service; "created": a former draft that the
   * service has accepted.
   */
  localCreationState?: 'draft' | 'created';
  sessionMode?: 'standard' | 'manager';
  managerConfig?: SessionManagerConfig | null;
  /** "internal": never listed as an ordinary session. */
  nativeSessionVisibility?: 'user' | 'internal';

  /** Copies of the two `managerConfig` fields. */
  managerDefaultWorkerAgentType?: string | null;
  managerDefaultWorkerModelId?: string | null;
  canManage?: boolean;
  dataEpoch?: number;
  ownerName?: string | null;
  ownerPhone?: string | null;
  ownerEmail?: string | null;
  /** The session belongs to another account, on a machine that this account shares with it. */
  sharedMachineSession?: boolean;
}

/** A partial or complete session as the service or a machine reports it. */
export type SessionPatch = Partial<Session>;

export type SessionReport = SessionPatch & Pick<Session, 'id'>;

/** An activity last reported longer ago than this is no longer live. */
export const SESSION_ACTIVITY_STALE_MS = 300_000;

export const DEFAULT_SESSIONS_PAGE_SIZE = 50;

/** A session whose activity time may still be missing. */
export type UnnormalizedSession = Omit<Session, 'lastActivityAt'> & {
  lastActivityAt?: string | null;
};

export function isInternalSession(
  session: Pick<Session, 'nativeSessionVisibility'> | null | undefined,
): boolean {
  return session?.nativeSessionVisibility === 'internal';
}

export function normalizeSession(session: UnnormalizedSession): Session {
  return {
    ...session,
    lastActivityAt: session.lastActivityAt || session.updatedAt || new Date().toISOString(),
    deletedAt: session.deletedAt ?? null,
    userState: session.userState ?? null,
    activity: session.activity ?? null,
    externalChannel: session.externalChannel ?? null,
  };
}

/** The record without the fields whose value is undefined. */
function presentFields<T extends object>(record: T): T {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T;
}

/** The later of two times. On a tie, or when `incoming` cannot be read, that is `held`. */
function laterTime(
  held: string | null | undefined,
  incoming: string | null | undefined,
): string | null {
  return incoming && toMs(incoming) > toMs(held) ? incoming : (held ?? null);
}

/**
 * An undefined incoming time keeps the current one, null clears it, and otherwise the later of the two
 * counts.
 */
export function mergeReadWatermark(
  current: string | null | undefined,
  incoming: string | null | undefined,
): string | null | undefined {
  if (incoming === undefined) return current;
  if (incoming === null) return null;
  return current ? laterTime(current, incoming) : incoming;
}

/**
 * Read marks only move forward. The fields of one mark are all taken from the record that has read
 * further.
 */
function mergeUserState(
  held: SessionUserState | null | undefined,
  incoming: SessionUserState | null | undefined,
): SessionUserState | null {
  if (incoming === undefined) return held ?? null;
  if (incoming === null || !held) return incoming;

  const body =
    (held.lastReadBodyRevision ?? 0) > (incoming.lastReadBodyRevision ?? 0) ? held : incoming;
  const attention =
    (held.lastReadAttentionCount ?? 0) > (incoming.lastReadAttentionCount ?? 0) ? held : incoming;
  return {
    ...held,
    ...presentFields(incoming),
    lastReadAt: mergeReadWatermark(held.lastReadAt, incoming.lastReadAt) ?? null,
    lastReadBodyRevision: body.lastReadBodyRevision ?? 0,
    lastReadVisibleMessageCount: body.lastReadVisibleMessageCount ?? 0,
    lastReadVisibleMessageId: body.lastReadVisibleMessageId ?? null,
    lastReadAttentionCount: attention.lastReadAttentionCount ?? 0,
    lastReadAttentionId: attention.lastReadAttentionId ?? null,
    readSyncPending:
      incoming.readSyncPending !== false &&
      (incoming.readSyncPending === true || held.readSyncPending === true),
    updatedAt:
      laterTime(held.updatedAt, incoming.updatedAt) ||
      incoming.updatedAt ||
      new Date().toISOString(),
  };
}

const PREVIEW_FIELDS = [
  'lastMessagePreview',
  'lastMessagePreviewMessageId',
  'lastMessagePreviewAt',
] as const;

type PreviewTuple = Pick<Session, (typeof PREVIEW_FIELDS)[number]>;

function isCoherentTuple(tuple: PreviewTuple): boolean {
  const { lastMessagePreview: text, lastMessagePreviewMessageId: id } = tuple;
  const at = tuple.lastMessagePreviewAt;
  if (text === null) return (id ?? null) === null && (at ?? null) === null;
  return typeof text === 'string' && typeof id === 'string' && id !== '' && toMs(at) > 0;
}

/** True when a change has none of the preview's three fields, or all three and they fit together. */
export function hasCoherentPreviewTuple(patch: SessionPatch): boolean {
  const carried = PREVIEW_FIELDS.filter((field) => patch[field] !== undefined).length;
  return carried === 0 || (carried === PREVIEW_FIELDS.length && isCoherentTuple(patch));
}

/**
 * Applies an incoming change to a session. Of a change with an older `indexRevision`, only the user's own
 * state is taken. Times of activity never move back, an internal session stays internal, and a created
 * one never becomes a draft again.
 */
export function mergeSessionPatch(current: Session, patch: SessionPatch): Session {
  const userState = mergeUserState(current.userState, patch.userState);
  if (patch.indexRevision != null && patch.indexRevision < (current.indexRevision ?? 0)) {
    // The service's record of a former draft may arrive before the news that the draft was accepted. That
    // news is then the older change.
    const promoted = patch.localCreationState === 'created' && {
      localCreationState: 'created' as const,
    };
    return normalizeSession({ ...current, ...promoted, userState });
  }

  const takesPreview =
    PREVIEW_FIELDS.every((field) => patch[field] !== undefined) && isCoherentTuple(patch);
  const preview = takesPreview ? patch : current;
  const merged: Session = {
    ...current,
    ...presentFields(patch),
    lastActivityAt: laterTime(current.lastActivityAt, patch.lastActivityAt) ?? '',
    lastMessagePreview: preview.lastMessagePreview ?? null,
    lastMessagePreviewMessageId: preview.lastMessagePreviewMessageId ?? null,
    lastMessagePreviewAt: preview.lastMessagePreviewAt ?? null,
    lastVisibleEventAt: laterTime(current.lastVisibleEventAt, patch.lastVisibleEventAt),
    lastUserMessageAt: laterTime(current.lastUserMessageAt, patch.lastUserMessageAt),
    userState,
  };
  if (isInternalSession(current)) merged.nativeSessionVisibility = 'internal';
  if (current.localCreationState === 'created') merged.localCreationState = 'created';
  return normalizeSession(merged);
}

export function sessionSnapshotEqual(
  a: Session | null | undefined,
  b: Session | null | undefined,
): boolean {
  return deepEqual(a, b);
}

/** Whether two activities look the same to the user; when they were reported doesn't matter. */
export function activityProjectionEqual(
  a: SessionActivity | null | undefined,
  b: SessionActivity | null | undefined,
): boolean {
  if (!a || !b) return !a && !b;
  return (
    a.runId === b.runId &&
    a.runPhase === b.runPhase &&
    a.toolCallCount === b.toolCallCount &&
    a.canStop === b.canStop
  );
}

const REQUIRED_TEXTS = [
  'id',
  'machineId',
  'userId',
  'agentType',
  'title',
  'status',
  'workDir',
  'lastActivityAt',
  'createdAt',
  'updatedAt',
] as const;

/** Whether the record is a whole session and not just a change of one. */
export function isCompleteSessionProjection(
  session: SessionPatch | null | undefined,
): session is Session {
  return (
    !!session &&
    REQUIRED_TEXTS.every((field) => typeof session[field] === 'string') &&
    session.agentSessionId !== undefined &&
    isCoherentTuple(session)
  );
}

export interface LiveActivityOptions {
  /** Epoch milliseconds; the present unless given. */
  now?: number;
  staleAfterMs?: number;
}

/**
 * The activity, or null when it was last reported too long ago. An activity without a readable time
 * always counts.
 */
export function getLiveSessionActivitySnapshot(
  activity: SessionActivity | null | undefined,
  options: LiveActivityOptions = {},
): SessionActivity | null {
  if (!activity) return null;
  const { now = Date.now(), staleAfterMs = SESSION_ACTIVITY_STALE_MS } = options;
  const updatedAt = toMs(activity.updatedAt);
  return updatedAt > 0 && now - updatedAt > staleAfterMs ? null : activity;
}

export function getSessionLiveActivity(
  session: Pick<Session, 'activity'> | null | undefined,
  options?: LiveActivityOptions,
): SessionActivity | null {
  return getLiveSessionActivitySnapshot(session?.activity, options);
}
