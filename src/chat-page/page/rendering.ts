import type { ChatWebViewMessage } from '@/chat-page/channel';
import type { RunPhase } from '@/model/session';

/** One block of the transcript. `key` stays the same while its block grows or changes. */
export type ChatRenderItem = {
  key: string;
  /** Times of the first and the last message. */
  ts: number;
  lastTs: number;
  /** Belongs to the agent's reply to the user message before it; no time stands inside a reply. */
  continuesTurn?: boolean;
} & (
  | { type: 'message'; message: ChatWebViewMessage }
  | { type: 'tool-group'; messages: ChatWebViewMessage[] }
  /** What a manager agent said and did between its reports, folded. */
  | { type: 'collapsed-process'; messages: ChatWebViewMessage[] }
  /** A finished turn: its answer, with everything that led to it folded. */
  | {
      type: 'collapsed-run';
      /** The leading messages and the trailing tools. */
      messages: ChatWebViewMessage[];
      leadingMessages: ChatWebViewMessage[];
      finalMessage: ChatWebViewMessage;
      trailingTools: ChatWebViewMessage[];
    }
);

/** The page's state, read at the moment of rendering. */
export interface ConversationState {
  getMessages: () => readonly ChatWebViewMessage[];
  getRunPhase: () => RunPhase;
  getActiveToolCallCount: () => number | undefined;
}

export interface MessageRendering {
  /** The whole transcript, finished turns folded. */
  buildRenderItems: (messages: readonly ChatWebViewMessage[]) => ChatRenderItem[];
  /** Runs of tools grouped, nothing folded: the content of an opened process section. */
  buildProcessRenderItems: (messages: readonly ChatWebViewMessage[]) => ChatRenderItem[];
  renderItemHtml: (item: ChatRenderItem) => string;
  /** One message's row; it carries `data-id`. */
  messageHtml: (message: ChatWebViewMessage) => string;
  /** Whether these messages are the run of tools that is running now. */
  isActiveToolGroup: (messages: readonly ChatWebViewMessage[]) => boolean;
  shouldShowTypingIndicator: () => boolean;
  typingHtml: () => string;
  timeSeparatorHtml: (ts: number) => string;
  isTimeSeparated: (earlier: number, later: number) => boolean;
}

export declare function createMessageRendering(state: ConversationState): MessageRendering;

/*
 * Beside this file, for the controller and its hooks:
 *   escapeHtml.ts   escapeHtml(value): string
 *   texts.ts        pageText(key, counts?): string — the page's catalog texts
 *   markdown.ts     renderMarkdown(text): string — finished HTML, never fails
 *   messageText.ts  displayText(message): string — the text that is shown and copied, image references taken out
 *                   isToolMessage(message): boolean
 *   codeBlocks.ts   codeBlockText(copyId): string | undefined — the text behind a button's data-code-id
 *   links.ts        isExternalOpenHref(href), getOpenableExternalUrl(anchor, href); local files: @/model/localResource
 *   toolCalls.ts    toolGroupItemsHtml(messages, start?, limit?), toolGroupMoreHtml(remaining), toolGroupTitle(calls, active, activeCount)
 *   attachments.ts  watchThumbnails(container) — swaps a thumbnail that fails to load for its icon and name
 *   capture.ts      captureLongScreenshot(command, { scrollRoot, container, buildFullHtml, post })
 *   metrics.ts      metricsEnabled(), recordMetric(name, ms?, count?), metrics
 * No markup carries a handler: buttons are found by class and data attributes (code-block-copy, msg-copy-btn,
 * delivery-copy-btn, tool-group-more).
 */
