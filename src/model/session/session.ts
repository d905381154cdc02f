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

/** What the agent of a session is doing in its current run, as its machine has reported it. */
export interface SessionActivity {
  runId: string;
  runPhase: RunPhase;
  toolCallCount?: number;
  /** If absent, the run can be stopped. */
  canStop?: boolean;
  /** When the machine reported the activity, by the machine's clock. */
  updatedAt?: string;
  /**
   * When this device heard of the activity, by the device's clock. It is never stored. The two clocks may
   * differ by minutes, so the activity's age is counted from here.
   */
  heardAt?: number;
  /**
   * Since when the machine says that the agent is idle, although the agent waits for a person. In epoch milliseconds, by
   * the device's clock. 0 if the machine has also given another sign that the run is over, such as a refused answer.
   */
  idleSince?: number;
}

export type WaitingField = 'title' | 'modelId' | 'pinned' | 'manualUnread';

/**
 * The fields of a session that the user has changed on this device, and whose change the service has not confirmed.
 * Each field has a list of its earlier values. As long as the service reports one of these, it doesn't know the
 * change. An empty value is null here.
 */
export type WaitingChanges = Partial<Record<WaitingField, readonly (string | true | null)[]>>;

/**
 * One user's state of one session, with two read marks. `lastReadBodyRevision` and the two
 * `lastReadVisibleMessage…` fields say up to where the user has read the messages. The two
 * `lastReadAttention…` fields say which noteworthy events the user has seen; they decide whether the session
 * is unread. All fields of a mark are replaced together.
 */
export interface SessionUserState {
  sessionId: string;
  userId: string;
  pinnedAt?: string | null;
  manualUnread?: boolean;
  /** Whether this device has changed the read state and the service has not confirmed that yet. */
  readSyncPending?: boolean;
  /** Exists only on this device. */
  waiting?: WaitingChanges | null;
  lastReadAt?: string | null;
  lastReadBodyRevision?: number;
  lastReadVisibleMessageCount?: number;
  lastReadVisibleMessageId?: string | null;
  lastReadAttentionCount?: number;
  lastReadAttentionId?: string | null;
  updatedAt?: string;
}

/** An agent's reply that waits to be sent through the channel "wechat-rpa" to the person's WeChat. */
export interface WeChatRpaPendingReply {
  replyId?: string;
  idempotencyKey?: string;
  /** "queued", "sending", "sent_unconfirmed" or a value that this client does not know. */
  status?: string;
  reasonCode?: string;
}

/** Another chat app in which the agent of a session answers. */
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
 * One conversation with one agent, in one project on one machine. In a change of a session, an absent field
 * keeps its value and null removes it.
 */
export interface Session {
  id: string;
  /** The named agent to which the session belongs. Such a session is listed under its agent. */
  agentIdentityId?: string | null;
  machineId: string;
  userId: string;
  /** For example "claude"; "custom:" and an id for a custom agent. */
  agentType: string;
  /** The agent's own id of the conversation on the machine. */
  agentSessionId?: string | null;
  /** Defined by the service. This client only stores it. */
  sourceMode?: string | null;
  modelId?: string | null;
  /** "agent": the session uses the default model of its named agent. */
  modelSource?: 'session' | 'agent';
  agentDefaultModelId?: string | null;
  agentSystemPrompt?: string | null;
  title: string;
  status: string;
  workDir: string;
  /**
   * The text of the preview, the id of its message, and its time. These three fields are always replaced
   * together.
   */
  lastMessagePreview?: string | null;
  lastMessagePreviewMessageId?: string | null;
  lastMessagePreviewAt?: string | null;
  /** The time of the latest event that the conversation shows. */
  lastVisibleEventAt?: string | null;
  lastUserMessageAt?: string | null;
  lastActivityAt: string;
  /** Set on a deleted session, which no list shows. */
  deletedAt?: string | null;
  createdAt: string;
  updatedAt: string;
  machineName?: string | null;
  userState?: SessionUserState | null;
  /** Set while the agent works. */
  activity?: SessionActivity | null;
  externalChannel?: SessionExternalChannel | null;
  /** Always "machine_local" so far: the machine stores the conversation, and this device a copy. */
  bodyStorageMode?: string;
  /** Whether the machine has the messages ready. Only then are they copied to this device. */
  localReady?: boolean;
  bodyRevision?: number;
  /** Grows with each change of this record. Of two changes, the one with the lower number is older. */
  indexRevision?: number;
  lastBodyCommittedAt?: string | null;
  titleSource?: SessionTitleSource;
  titleRevision?: number;
  titleLockedByUser?: boolean;
  titleOriginEventId?: string | null;
  /** The sequence number of the oldest message that the machine still has. */
  firstAvailableSeq?: number | null;
  visibleMessageCount?: number;
  lastVisibleMessageId?: string | null;
  /**
   * How many events of this session were worth the person's attention. The session is unread if the person
   * has not seen all of them.
   */
  attentionCount?: number;
  lastAttentionId?: string | null;
  deletionRevision?: number;
  /** "draft": the session exists only on this device. "created": the service has accepted the draft. */
  localCreationState?: 'draft' | 'created';
  sessionMode?: 'standard' | 'manager';
  managerConfig?: SessionManagerConfig | null;
  /** "internal": lists hide the session, unless it is one of certain workers (`isProjectVisibleSession`). */
  nativeSessionVisibility?: 'user' | 'internal';

  /** This field and the next one are copies of the fields in `managerConfig`. */
  managerDefaultWorkerAgentType?: string | null;
  managerDefaultWorkerModelId?: string | null;
  canManage?: boolean;
  /** See `SESSION_SYNC_DATA_EPOCH`. */
  dataEpoch?: number;
  ownerName?: string | null;
  ownerPhone?: string | null;
  ownerEmail?: string | null;
  /** Whether the session belongs to another account, with which this account shares a machine. */
  sharedMachineSession?: boolean;
}

/** A complete session, or a change of one, as the service or a machine reports it. */
export type SessionPatch = Partial<Session>;

export type SessionReport = SessionPatch & Pick<Session, 'id'>;

/**
 * If nothing was heard of an activity for this long, it counts as ended, unless the agent waits for a person
 * (`waitsForPerson`).
 */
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

/** Returns the later of two times. Returns `held` if both are equal or `incoming` is unreadable. */
function laterTime(
  held: string | null | undefined,
  incoming: string | null | undefined,
): string | null {
  return incoming && toMs(incoming) > toMs(held) ? incoming : (held ?? null);
}

/** Returns the later of two read times. If `incoming` is undefined, `current` stays. Null clears the time. */
export function mergeReadWatermark(
  current: string | null | undefined,
  incoming: string | null | undefined,
): string | null | undefined {
  if (incoming === undefined) return current;
  if (incoming === null) return null;
  return current ? laterTime(current, incoming) : incoming;
}

/**
 * Read marks never move back. For each mark, all fields are taken from the record in which the person has
 * read further.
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

/** Whether the preview has a text, a message id and a time, or is cleared completely. */
function isCoherentTuple(tuple: PreviewTuple): boolean {
  const { lastMessagePreview: text, lastMessagePreviewMessageId: id } = tuple;
  const at = tuple.lastMessagePreviewAt;
  if (text === null) return (id ?? null) === null && (at ?? null) === null;
  return typeof text === 'string' && typeof id === 'string' && id !== '' && toMs(at) > 0;
}

/**
 * Whether a change has either none of the three preview fields, or all three with values that belong
 * together.
 */
export function hasCoherentPreviewTuple(patch: SessionPatch): boolean {
  const carried = PREVIEW_FIELDS.filter((field) => patch[field] !== undefined).length;
  return carried === 0 || (carried === PREVIEW_FIELDS.length && isCoherentTuple(patch));
}

/**
 * Applies a change to a session. If the change has an older `indexRevision`, only the user's own state is
 * taken from it. Times of activity never move back, an internal session stays internal, and a created
 * session never becomes a draft again.
 */
export function mergeSessionPatch(current: Session, patch: SessionPatch): Session {
  const userState = mergeUserState(current.userState, patch.userState);
  if (patch.indexRevision != null && patch.indexRevision < (current.indexRevision ?? 0)) {
    // The news that the service has accepted a draft may arrive after newer changes. This one field is
    // therefore taken too.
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

/** Whether two activities look the same to the user. The time at which they were reported is ignored. */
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

/** Whether the record is a complete session, and not only a change of one. */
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
  /** Epoch milliseconds. By default the current time. */
  now?: number;
  staleAfterMs?: number;
}

/** Whether the agent has asked something and does nothing until a person has answered. */
export const waitsForPerson = (activity: SessionActivity | null | undefined): boolean =>
  activity?.runPhase === 'waiting_approval' || activity?.runPhase === 'waiting_user_input';

/** When the activity was last heard of, by the device's clock. 0 if it has no readable time. */
const activityHeardAt = ({ updatedAt, heardAt }: SessionActivity): number =>
  toMs(updatedAt) && (heardAt ?? toMs(updatedAt));

/**
 * Returns the activity, or null if nothing was heard of it for too long. An activity without a readable time is
 * always returned. So is that of an agent that waits for a person: such an agent may be silent for days.
 */
export function getLiveSessionActivitySnapshot(
  activity: SessionActivity | null | undefined,
  options: LiveActivityOptions = {},
): SessionActivity | null {
  if (!activity || waitsForPerson(activity)) return activity ?? null;
  const { now = Date.now(), staleAfterMs = SESSION_ACTIVITY_STALE_MS } = options;
  const heardAt = activityHeardAt(activity);
  return heardAt > 0 && now - heardAt > staleAfterMs ? null : activity;
}

export function getSessionLiveActivity(
  session: Pick<Session, 'activity'> | null | undefined,
  options?: LiveActivityOptions,
): SessionActivity | null {
  return getLiveSessionActivitySnapshot(session?.activity, options);
}

/** Returns the next time after `now` at which the activity of one of the sessions counts as ended. */
export function nextSessionActivityExpiry(
  sessions: readonly Pick<Session, 'activity'>[],
  now: number,
): number | null {
  let next: number | null = null;
  for (const { activity } of sessions) {
    const heardAt = activity && !waitsForPerson(activity) ? activityHeardAt(activity) : 0;
    const expiry = heardAt + SESSION_ACTIVITY_STALE_MS + 1;
    if (heardAt > 0 && expiry > now && (next === null || expiry < next)) next = expiry;
  }
  return next;
}
