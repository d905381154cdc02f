import type { Attachment } from '@/model/message/attachment';
import type { ChatMessageStatus, ChatToolCall } from '@/model/message/chatMessage';
import type { ChannelDeliveryStatusPayload } from '@/model/message/messagePayload';
import type { KeyPress } from '@/model/screen/keyboardShortcut';
import type { RunPhase, WeChatRpaPendingReply } from '@/model/session/session';
import type { PictureSize } from '@/platform/images/types';
import type { ReadingPlace } from '@/storage/documents/scrollPositions';
import type { ThemeColors } from '@/ui/theme/theme';

/**
 * What the app and the conversation page send to each other, as JSON texts. The page has its own copy of
 * the conversation. The app sends the whole conversation once, and afterwards only changes.
 */

/**
 * How far the app has come with fetching the details of a tool call. They stay on the machine until the
 * reader opens the call.
 */
export type ToolDetailStatus =
  'loading' | 'loaded' | 'offline' | 'unsupported' | 'unavailable' | 'error';

/** A tool call with the details that the app has fetched from the machine. */
export interface DetailedToolCall extends ChatToolCall {
  command?: string;
  argsSummary?: unknown;
  detailStatus?: ToolDetailStatus;
  detailMessage?: string;
}

export interface ChatWebViewToolCall extends DetailedToolCall {
  /** Only the beginning of the result, which may have megabytes. */
  result?: string;
  /** How many characters of the result are missing here. */
  resultLeftOut?: number;
}

/**
 * The index of a tool call in its message. `toolIndex` is the number that the machine has given to the
 * call. If no call has this number, it is the index itself.
 */
export function placeOfToolCall(
  calls: readonly DetailedToolCall[] | undefined,
  toolIndex = 0,
): number {
  const place = calls?.findIndex((call) => call.toolIndex === toolIndex) ?? -1;
  return place < 0 ? toolIndex : place;
}

export interface ChatWebViewAttachment extends Attachment {
  /** The size of the preview, if it is known. */
  previewSize?: PictureSize;
}

/** An agent's request for a permission. Its texts are plain, and empty if the agent has given none. */
export interface AgentQuestion {
  title: string;
  /** The command that the agent wants to run. */
  content: string;
  /** Whether the question can only be answered on the computer. */
  atComputer: boolean;
}

export interface ChatWebViewMessage {
  id: string;
  role: 'user' | 'agent';
  /** Epoch milliseconds. */
  ts: number;
  /** Markdown. If there is a `question`, the page shows that instead. */
  content: string;
  question?: AgentQuestion;
  /**
   * A preview is sent as an address, never as data. The page requests missing previews when the attachment
   * comes near the screen.
   */
  attachments?: ChatWebViewAttachment[];
  thinking?: string;
  toolCalls?: ChatWebViewToolCall[];
  status?: ChatMessageStatus;
  /** Whether the message failed only because the agent could not take it at that moment. */
  ephemeralFailure: boolean;
  /** Present while the message waits in the machine's queue. */
  queueMessageId?: string;
  /** Says that a reply could not be sent to WeChat. */
  channelDelivery?: ChannelDeliveryStatusPayload;
  /** Present while the reply is being sent to WeChat. */
  wechatRpaDelivery?: WeChatRpaPendingReply;
}

export interface ChatWebViewTheme {
  isDark: boolean;
  colors?: Partial<ThemeColors>;
}

/** Where a conversation opens: at its newest message, or where the reader left off (page pixels). */
export type ChatWebViewInitialScroll =
  | { kind: 'bottom' }
  | { kind: 'position'; scrollTop: number; distanceFromBottom: number; place?: ReadingPlace };

/** Within this distance of the end, in page pixels, the reader counts as being at the newest message. */
export const NEAR_BOTTOM_PX = 150;

/** What the agent is doing. */
export interface ChatWebViewRun {
  runPhase: RunPhase;
  /** The current run, or the last one if the agent is idle. */
  runId?: string;
  /** How many tools the run has used so far, as the machine has counted them. */
  activeToolCallCount?: number;
}

/** From the app to the page. */
export type ChatWebViewCommand =
  | ({
      type: 'init';
      theme: ChatWebViewTheme;
      messages: ChatWebViewMessage[];
      initialScroll: ChatWebViewInitialScroll;
    } & ChatWebViewRun)
  | { type: 'clear' }
  | { type: 'prependMessages'; messages: ChatWebViewMessage[] }
  | { type: 'addMessage'; message: ChatWebViewMessage }
  | { type: 'addMessages'; messages: ChatWebViewMessage[] }
  | { type: 'updateTimestamp'; msgId: string; ts: number }
  /** `token` is only what was added to the end of the message's text. */
  | { type: 'streamToken'; msgId: string; token: string }
  | { type: 'streamEnd'; msgId: string }
  | { type: 'updateContent'; msgId: string; content: string }
  | {
      type: 'updateStatus';
      msgId: string;
      status: ChatMessageStatus | null;
      ephemeralFailure: boolean;
    }
  | { type: 'updateThinking'; msgId: string; thinking: string }
  | { type: 'updateToolCall'; msgId: string; toolCalls: ChatWebViewToolCall[] }
  | ({ type: 'updateToolDetail'; msgId: string; toolIndex?: number } & Partial<
      Pick<
        ChatWebViewToolCall,
        | 'name'
        | 'status'
        | 'command'
        | 'argsSummary'
        | 'result'
        | 'resultLeftOut'
        | 'resultOmitted'
        | 'detailStatus'
        | 'detailMessage'
      >
    >)
  | { type: 'updateAttachments'; msgId: string; attachments: ChatWebViewAttachment[] }
  | {
      type: 'updateAttachmentPreview';
      msgId: string;
      path: string;
      name: string;
      mimeType: string;
      previewUrl: string | null;
      previewSize?: PictureSize;
    }
  | ({ type: 'setRunPhase' } & ChatWebViewRun)
  /** The ids of all workers that wait for the person. The newest card of each says so. */
  | { type: 'setWaitingWorkers'; workerIds: readonly string[] }
  | { type: 'setTheme'; theme: ChatWebViewTheme }
  /** Who speaks in the conversation, for a screen reader. */
  | { type: 'setSpeakers'; user: string; agent: string }
  | { type: 'scrollToBottom'; animated?: boolean }
  | { type: 'scrollToTop'; animated?: boolean }
  | { type: 'scrollToMessage'; messageId: string; animated?: boolean }
  | {
      type: 'captureLongScreenshot';
      requestId: string;
      brandUrl: string;
      brandLogoDataUrl: string;
      brandQrSvg: string;
    }
  /**
   * Answered with "messagesPresented" when everything that was sent before this command is on the screen.
   */
  | { type: 'ackPresentation'; presentationToken: string }
  | { type: 'viewportChanged' };

export interface PageMetric {
  count: number;
  totalMs: number;
  maxMs: number;
}

/** From the page to the app. */
export type ChatWebViewEvent =
  | { type: 'ready' }
  | { type: 'messagesPresented'; presentationToken: string }
  | { type: 'linkPress'; url: string }
  /** `imagePaths` has all images of the same message, for a gallery. */
  | { type: 'resourcePress'; path: string; imagePaths?: string[] }
  | { type: 'imageLongPress'; path: string }
  | { type: 'resend'; messageId: string }
  | { type: 'editQueued'; queueMessageId: string }
  | { type: 'deleteQueued'; queueMessageId: string }
  | { type: 'copyCode'; code: string }
  | { type: 'copyMessage'; text: string }
  | {
      type: 'toolDetailRequest';
      messageId: string;
      toolIndex: number;
      name: string;
      detailRef?: string;
    }
  | {
      type: 'attachmentPreviewRequest';
      messageId: string;
      path: string;
      name: string;
      mimeType: string;
    }
  | {
      type: 'scrollState';
      distanceFromBottom: number;
      distanceFromTop: number;
      scrollTop: number;
      place?: ReadingPlace;
    }
  /**
   * The selected text. Sent when the focus leaves the page, and before the key press of the app's shortcut
   * for copying.
   */
  | { type: 'selection'; text: string }
  | { type: 'keyPress'; press: KeyPress }
  /**
   * A button was pressed by mouse, which has moved the focus into the page. The app moves it back to the
   * composer.
   */
  | { type: 'buttonPress' }
  | { type: 'perfSnapshot'; metrics: Record<string, PageMetric> }
  | { type: 'longScreenshot'; requestId: string; dataUrl: string; width: number; height: number }
  | { type: 'longScreenshotError'; requestId: string; error: string };
