import type { Attachment } from '@/model/attachment';
import type { ApprovalPendingPayload, ChannelDeliveryStatusPayload } from '@/model/messagePayload';
import type { WeChatRpaPendingReply } from '@/model/session';

export type ChatMessageStatus = 'sending' | 'sent' | 'delivered' | 'error' | 'uncertain';

export interface ChatMessageError {
  type: string;
  message: string;
}

export interface ChatToolCall {
  name: string;
  durationMs?: number;
  toolCallId?: string;
  detailRevision?: number;
  args?: unknown;
  result?: unknown;
  status?: string;
  resultOmitted?: boolean;
  detailAvailable?: boolean;
  detailRef?: string;
  toolIndex?: number;
}

/** One message of the open conversation, as the screens render it. */
export interface ChatMessage {
  /** For user messages the client message id. */
  id: string;
  role: 'user' | 'agent';
  /** Epoch milliseconds. */
  ts: number;
  /** Markdown; a user message with attachments starts with their references. */
  content: string;
  attachments?: Attachment[];
  /** Delivery of a user message, or "error" on a failed agent message. */
  status?: ChatMessageStatus;
  error?: ChatMessageError;
  /** The entry of the machine's queue that holds this message. */
  queueMessageId?: string;
  deliveryState?: string;
  toolCalls?: ChatToolCall[];
  approval?: ApprovalPendingPayload;
  channelDelivery?: ChannelDeliveryStatusPayload;
  thinking?: string;
  /** Added by the chat screen to the copies that it shows. */
  wechatRpaDelivery?: WeChatRpaPendingReply;
}

/** A message that waits on the machine until the agent is free. */
export interface ChatQueueEntry {
  id: string;
  clientMessageId?: string;
  sessionId: string;
  /** A message payload: plain content or a structured user payload. */
  text: string;
  attachments?: Attachment[];
  createdAt: string;
}

export interface ChatQueueSnapshot {
  protocolVersion: number;
  dataEpoch: number;
  daemonInstallationId: string;
  sessionId: string;
  pending: ChatQueueEntry[];
}
