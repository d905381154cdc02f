import type { ChatWebViewHandle, ChatWebViewProps } from '@/chat-page/chatWebViewProps';

/** With this a journey, or a developer in the console, plays the chat screen's part. */
export interface ChatRemoteControl {
  /** Lays inputs over the recording's. */
  set(inputs: Partial<ChatWebViewProps>): void;
  view(): ChatWebViewHandle | null;
  /** Every call of a handler so far: its name and its arguments. */
  calls: [handler: string, ...values: unknown[]][];
}

declare global {
  var chatGallery: ChatRemoteControl;
}
