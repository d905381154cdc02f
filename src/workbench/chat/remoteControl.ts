import type { ChatWebViewHandle, ChatWebViewProps } from '@/chat-page/chatWebViewProps';

/** With this, a journey or a developer in the console controls the chat page as the chat screen does. */
export interface ChatRemoteControl {
  /** Replaces inputs of the recording. */
  set(inputs: Partial<ChatWebViewProps>): void;
  view(): ChatWebViewHandle | null;
  /** All calls of handlers so far, with their arguments. */
  calls: [handler: string, ...values: unknown[]][];
}

declare global {
  var chatGallery: ChatRemoteControl;
}
