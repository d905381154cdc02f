import type { ChatWebViewRun } from '@/chat-page/channel';
import type { ChatMessage } from '@/model/message/chatMessage';
import type { ChatScrollPosition, ReadingPlace } from '@/storage/documents/scrollPositions';
import type { ThemeColors } from '@/ui/theme/theme';

export type ChatScrollOffsets = Omit<ChatScrollPosition, 'savedAt'>;

export interface ToolDetailRequest {
  messageId: string;
  toolIndex: number;
  name: string;
  detailRef?: string;
}

export interface AttachmentPreviewRequest {
  messageId: string;
  path: string;
  name: string;
  mimeType: string;
}

export interface ChatWebViewProps extends ChatWebViewRun {
  /**
   * Oldest first. A changed message has to be a new object, because the same object is not compared again.
   */
  messages: readonly ChatMessage[];
  isLoading: boolean;
  /** The names of the speakers, for a screen reader. */
  userName?: string;
  agentName?: string;
  loadingOlder?: boolean;
  colors: ThemeColors;
  isDark: boolean;
  /** Whether the page is in a wide window with a keyboard. */
  desktop?: boolean;
  /** Used instead of the system's font scale. */
  fontScale?: number;
  /** Each new value makes the page scroll once. */
  scrollCommand?: { action: 'bottom' | 'top'; id: number };
  /** Where the conversation was left last time. */
  initialScrollPosition?: ChatScrollOffsets | null;
  /** Identifies the messages that the page is to confirm as drawn. Null once they are marked as read. */
  presentationToken?: string | null;
  onMessagesPresented?: (token: string) => void;
  onResourcePress?: (path: string, imagePaths?: string[]) => void;
  onSessionPress?: (workerSessionId: string) => void;
  /** Returns whether the screen has opened the link. If not, the system opens it. */
  onLinkPress?: (url: string) => boolean;
  onImageLongPress?: (path: string) => void;
  onResend?: (messageId: string) => void;
  onEditQueued?: (queueMessageId: string) => void;
  onDeleteQueued?: (queueMessageId: string) => void;
  onToolDetailRequest?: (request: ToolDetailRequest) => void;
  /** Calls `show` with the address of the preview, and again whenever there is a new one. */
  onAttachmentPreviewRequest?: (
    request: AttachmentPreviewRequest,
    show: (preview: string | null) => void,
  ) => Promise<void>;
  onScrollState?: (
    distanceFromBottom: number,
    movedAwayFromBottom: boolean,
    scrollTop: number,
    distanceFromTop: number,
    place?: ReadingPlace,
  ) => void;
}

export interface LongScreenshot {
  /** A PNG. */
  dataUrl: string;
  width: number;
  height: number;
}

export interface ChatWebViewHandle {
  /** Always empty if `desktop` is false, because only a desktop's page reports the selection. */
  selectedText(): string;
  scrollToBottom(): void;
  scrollToTop(): void;
  scrollToMessage(messageId: string): void;
  /** Rejects with "timeout", "unmounted" or the page's reason. */
  captureLongScreenshot(): Promise<LongScreenshot>;
}
