import type { ChatWebViewMessage } from '@/chat-page/channel';
import { agentRowHtml, messageHtml } from '@/chat-page/page/message/messageHtml';
import {
  buildProcessRenderItems,
  buildRenderItems,
  type ChatRenderItem,
} from '@/chat-page/page/message/renderItems';
import { isTimeSeparated, timeSeparatorHtml } from '@/chat-page/page/message/timeSeparator';
import { toolGroupHtml } from '@/chat-page/page/message/toolCalls';
import { pageText } from '@/chat-page/page/texts';
import type { RunPhase } from '@/model/session/session';
import { escapeHtml } from '@/model/text/escapeHtml';

export type { ChatRenderItem };

/** The page's state, read at the moment of rendering. */
export interface ConversationState {
  getMessages: () => readonly ChatWebViewMessage[];
  getRunPhase: () => RunPhase;
  isTurnOpen: () => boolean;
  getActiveToolCallCount: () => number | undefined;
  /** Whether the message is a manager's newest report on a worker that waits for the person. */
  isWaitingReport: (message: ChatWebViewMessage) => boolean;
}

export interface MessageRendering {
  /** The whole transcript, finished turns folded. */
  buildRenderItems: (messages: readonly ChatWebViewMessage[]) => ChatRenderItem[];
  /** The content of an opened fold: neighbouring tools are grouped, and nothing is folded. */
  buildProcessRenderItems: (messages: readonly ChatWebViewMessage[]) => ChatRenderItem[];
  renderItemHtml: (item: ChatRenderItem) => string;
  /** The number of tools in the title of a group. */
  toolCountOf: (group: readonly ChatWebViewMessage[]) => number;
  shouldShowTypingIndicator: () => boolean;
  typingHtml: () => string;
  timeSeparatorHtml: (ts: number) => string;
  isTimeSeparated: (earlier: number, later: number) => boolean;
}

const TYPING_HTML = `<div class="typing-row" id="typing-indicator"><div class="typing-bubble">${'<span class="dot"></span>'.repeat(3)}</div></div>`;

/** Turns messages into items, and items into HTML. Has no state, and writes no handlers into the HTML. */
export function createMessageRendering(state: ConversationState): MessageRendering {
  /**
   * The machine reports how many tools the running turn has used, including some that have not arrived
   * yet. If the last group begins with the turn's first tool, its title has this number. A tool may also
   * arrive before the number that includes it, so the title never has a smaller number than the group has
   * tools.
   */
  function toolCountOf(group: readonly ChatWebViewMessage[]): number {
    const messages = state.getMessages();
    if (!state.isTurnOpen() || group.at(-1)?.id !== messages.at(-1)?.id) return group.length;
    const start = messages.findLastIndex(beginsTurn);
    const holdsAll = start >= 0 && messages.slice(start).find(hasTools)?.id === group[0]?.id;
    return Math.max(group.length, (holdsAll && state.getActiveToolCallCount()) || 0);
  }

  function renderItemHtml(item: ChatRenderItem): string {
    switch (item.type) {
      case 'message':
        return messageHtml(item.message, state.isWaitingReport(item.message));
      case 'tool-group':
        return agentRowHtml(toolGroupHtml(item.messages, toolCountOf(item.messages)), 'msg-tool');
      case 'collapsed-process':
        return processSummaryHtml(item.messages);
      case 'collapsed-run': {
        const { leadingMessages, finalMessage, trailingTools } = item;
        const trailing = trailingTools.length
          ? agentRowHtml(toolGroupHtml(trailingTools), 'msg-tool trailing-tool-summary')
          : '';
        return processSummaryHtml(leadingMessages) + messageHtml(finalMessage) + trailing;
      }
    }
  }

  function shouldShowTypingIndicator(): boolean {
    const phase = state.getRunPhase();
    // While a text is written, the dots are shown only until its beginning has arrived.
    if (phase === 'streaming_text')
      return !state.isTurnOpen() || state.getMessages().at(-1)?.role !== 'agent';
    return phase === 'thinking' || phase === 'tool_running';
  }

  return {
    buildRenderItems: (messages) => buildRenderItems(messages, state.isTurnOpen()),
    buildProcessRenderItems,
    renderItemHtml,
    toolCountOf,
    shouldShowTypingIndicator,
    typingHtml: () => TYPING_HTML,
    timeSeparatorHtml: (ts) => timeSeparatorHtml(ts),
    isTimeSeparated,
  };
}

/** A message that waits in the machine's queue begins its turn only later. */
const beginsTurn = ({ role, queueMessageId }: ChatWebViewMessage) =>
  role === 'user' && !queueMessageId;

const hasTools = ({ toolCalls }: ChatWebViewMessage) => !!toolCalls?.length;

/** A folded part of a turn. It has only the ids of its messages until the reader first opens it. */
function processSummaryHtml(folded: readonly ChatWebViewMessage[]): string {
  if (!folded.length) return '';
  const ids = folded.map(({ id }) => id);
  return (
    `<details class="process-collapse" data-process-ids="${escapeHtml(ids.join(','))}" data-detail-key="process:${escapeHtml(ids[0])}">` +
    `<summary>${escapeHtml(processLabel(folded))}</summary>` +
    '<div class="process-collapse-content" data-loaded="false"></div></details>'
  );
}

function processLabel(folded: readonly ChatWebViewMessage[]): string {
  const messages = folded.filter(({ content }) => content.trim()).length;
  const tools = folded.reduce((sum, { toolCalls }) => sum + (toolCalls?.length ?? 0), 0);
  if (messages > 1 && tools > 1) return pageText('processMessagesWithTools', { messages, tools });
  const messagesText = pageText('processMessages', { count: messages });
  const toolsText = pageText('processTools', { count: tools });
  if (!tools) return messagesText;
  return messages ? `${messagesText} · ${toolsText}` : toolsText;
}
