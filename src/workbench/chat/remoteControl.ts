import type { ChatWebViewHandle, ChatWebViewProps } from '@/chat-page/chatWebViewProps';

/** Lets a journey, or a developer in the console, control the chat page as the chat screen does. */
export interface ChatRemoteControl {
  /** Replaces props of the chat page. */
  set(inputs: Partial<ChatWebViewProps>): void;
  view(): ChatWebViewHandle | null;
  /** All calls of handlers so far, with their arguments. */
  calls: [handler: string, ...values: unknown[]][];
}

declare global {
  var chatGallery: ChatRemoteControl;
}
