import type { WeChatRpaPendingReply } from '@/model/chatMessage';
import type { SessionTitleSource } from '@/model/sessionSync';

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

/** One user's state of one session. The body and the attention watermark each move as a whole. */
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
  bodyStorageMode?: 'machine_local';
  localReady?: boolean;
  bodyRevision?: number;
  /** Orders changes of this record. */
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
  /** "draft": made here and unknown to the service; "created": a former draft that it has accepted. */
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
  /** Another account runs this session on a machine that it shares with this one. */
  sharedMachineSession?: boolean;
}

/** A partial or complete session as the service or a machine reports it. */
export type SessionPatch = Partial<Session>;

/** An activity last reported longer ago than this is no longer live. */
export const SESSION_ACTIVITY_STALE_MS = 300_000;

/** Page size of session list requests. */
export const DEFAULT_SESSIONS_PAGE_SIZE = 50;
