import type { Attachment } from '@/model/attachment';

/** One message as it is stored and sent. */
export interface MessageEnvelope {
  id: string;
  sessionId: string;
  role: 'user' | 'agent';
  /** Epoch milliseconds. */
  ts: number;
  /** Plain text, or the compact JSON of a structured payload, which begins with {"v":1, */
  payload: string;
}

/** Any structured payload; the kinds below say more. */
export interface StructuredMessagePayload {
  v: 1;
  type?: unknown;
  content?: unknown;
  text?: unknown;
  attachments?: unknown;
  error?: unknown;
  [member: string]: unknown;
}

/** A user message with attachments; without any it is stored as its plain content. */
export interface UserMessagePayload {
  v: 1;
  type: 'user';
  /** Holds one reference line for each attachment. */
  content: string;
  attachments?: Attachment[];
}

export type ToolPayloadType = 'tool' | 'tool_use' | 'tool_result';

export interface ToolCallPayload {
  v: 1;
  type: ToolPayloadType;
  name?: string;
  durationMs?: number;
  /** With `detailRevision`, the address of the call's full details on the machine. */
  toolCallId?: string;
  detailRevision?: number;
  args?: unknown;
  result?: unknown;
  status?: string;
  resultOmitted?: boolean;
  detailAvailable?: boolean;
  detailRef?: string;
  /** Position within the message; 0 when absent. */
  toolIndex?: number;
}

export interface ApprovalOption {
  id: string;
  name: string;
  /** Begins with "allow" for an affirmative choice. */
  kind: string;
}

export interface ApprovalPermission {
  id: string;
  options: ApprovalOption[];
}

/** The agent waits for the user's decision. */
export interface ApprovalPendingPayload {
  v: 1;
  type: 'approval_pending';
  title: string;
  content: string;
  source: string;
  actionHint?: string;
  /** Present when the decision can be made from here. */
  permission?: ApprovalPermission;
}

/** How a reply to an external chat channel fared; shown to the user, hidden from the agent. */
export interface ChannelDeliveryStatusPayload {
  v: 1;
  type: 'channel_delivery_status';
  channel: 'wechat';
  /** "manual_review": nobody knows whether the reply went out. */
  status: string;
  agentVisible: false;
  content: string;
  replyId?: string;
  idempotencyKey?: string;
  bindingId?: string;
  reasonCode?: string;
  copyText?: string;
  copyableContentRef?: string;
  errorSummary?: string;
}
