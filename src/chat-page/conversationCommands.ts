import type {
  ChatWebViewCommand,
  ChatWebViewInitialScroll,
  ChatWebViewRun,
  ChatWebViewTheme,
  DetailedToolCall,
} from '@/chat-page/channel';
import {
  attachmentToWeb,
  chatMsgToWeb,
  isEphemeralFailure,
  questionToWeb,
  toolCallToWeb,
} from '@/chat-page/chatMsgToWeb';
import type { Attachment } from '@/model/message/attachment';
import type { ChatMessage } from '@/model/message/chatMessage';
import { deepEqual } from '@/model/value/deepEqual';

export interface ShownConversation extends ChatWebViewRun {
  /** Oldest first. */
  messages: readonly ChatMessage[];
}

export interface WantedConversation extends ShownConversation {
  isLoading: boolean;
  theme: ChatWebViewTheme;
  /** Where the conversation opens when the page gets its first messages. */
  openingScroll: ChatWebViewInitialScroll;
  /** Where the reader is now. A conversation that is sent whole again opens there. */
  readingScroll: ChatWebViewInitialScroll;
}

/**
 * Returns the commands that change the page from `shown` to `wanted`, and the conversation that the page
 * shows afterwards. The returned conversation is null as long as the page has to wait for an "init".
 */
export function conversationCommands(
  shown: ShownConversation | null,
  wanted: WantedConversation,
): { commands: ChatWebViewCommand[]; shown: ShownConversation | null } {
  const { messages, runPhase, runId, activeToolCallCount, isLoading, theme } = wanted;
  const run = { runPhase, runId, activeToolCallCount };
  const init = (initialScroll: ChatWebViewInitialScroll) => {
    const whole = { theme, messages: messages.map(chatMsgToWeb), ...run };
    return { commands: [{ type: 'init' as const, ...whole, initialScroll }], shown: wanted };
  };

  if (!shown) {
    return isLoading && messages.length === 0
      ? { commands: [], shown }
      : init(wanted.openingScroll);
  }
  if (messages.length === 0 && shown.messages.length > 0) {
    return { commands: isLoading ? [] : [{ type: 'clear' }], shown: null };
  }
  if (messages.length > 0 && shown.messages.length === 0) return init(wanted.openingScroll);

  const commands = messages === shown.messages ? [] : listChanges(shown.messages, messages);
  if (!commands) return init(wanted.readingScroll);
  if (
    runPhase !== shown.runPhase ||
    runId !== shown.runId ||
    activeToolCallCount !== shown.activeToolCallCount
  ) {
    commands.push({ type: 'setRunPhase', ...run });
  }
  return { commands, shown: wanted };
}

/** Returns null if no commands can make the change, so that the whole conversation has to be sent again. */
function listChanges(
  sent: readonly ChatMessage[],
  messages: readonly ChatMessage[],
): ChatWebViewCommand[] | null {
  const [oldest] = sent;
  if (!oldest) return [];
  const sentById = new Map(sent.map((message) => [message.id, message]));
  let added = messages.filter((message) => !sentById.has(message.id));
  if (messages.length - added.length < sentById.size) return null;

  const commands: ChatWebViewCommand[] = [];
  if (added.some((message) => message.ts < oldest.ts)) {
    const anchor = messages.findIndex((message) => message.id === oldest.id);
    // Older messages can only be put in front of all others, which must still follow each other.
    const inOnePiece = sent.every((message, index) => messages[anchor + index]?.id === message.id);
    if (anchor === 0 || !inOnePiece) return null;
    commands.push({ type: 'prependMessages', messages: added.slice(0, anchor).map(chatMsgToWeb) });
    added = added.slice(anchor);
  }

  if (added.length > 1) commands.push({ type: 'addMessages', messages: added.map(chatMsgToWeb) });
  else if (added[0]) commands.push({ type: 'addMessage', message: chatMsgToWeb(added[0]) });

  for (const message of messages) {
    const before = sentById.get(message.id);
    if (!before || before === message) continue;
    // No command changes `queueMessageId`, or a question.
    const isSameQuestion = deepEqual(questionToWeb(before), questionToWeb(message));
    if (before.queueMessageId !== message.queueMessageId || !isSameQuestion) return null;
    commands.push(...messageChanges(before, message));
  }
  return commands;
}

function messageChanges(before: ChatMessage, now: ChatMessage): ChatWebViewCommand[] {
  const { id: msgId, ts, content, thinking, toolCalls, attachments = [] } = now;
  const commands: ChatWebViewCommand[] = [];
  if (ts !== before.ts) commands.push({ type: 'updateTimestamp', msgId, ts });
  if (now.role === 'agent' && content !== before.content) {
    commands.push(
      content.startsWith(before.content)
        ? { type: 'streamToken', msgId, token: content.slice(before.content.length) }
        : { type: 'updateContent', msgId, content },
    );
  }
  if (now.status !== before.status || now.error?.message !== before.error?.message) {
    const ephemeralFailure = isEphemeralFailure(now);
    commands.push({ type: 'updateStatus', msgId, status: now.status ?? null, ephemeralFailure });
  }
  if (thinking && thinking !== before.thinking) {
    commands.push({ type: 'updateThinking', msgId, thinking });
  }
  if (toolCalls && toolCallsChanged(before.toolCalls, toolCalls)) {
    commands.push({ type: 'updateToolCall', msgId, toolCalls: toolCalls.map(toolCallToWeb) });
  }
  if (!attachmentListsEqual(before.attachments, attachments)) {
    commands.push({
      type: 'updateAttachments',
      msgId,
      attachments: attachments.map(attachmentToWeb),
    });
  }
  return commands;
}

/**
 * Compares the contents, because the tool calls are new objects whenever the history is read. The answer to
 * a request for details is always sent, even if it changes nothing, because the page waits for it.
 */
function toolCallsChanged(before: DetailedToolCall[] | undefined, now: DetailedToolCall[]) {
  return before !== now && (now.some((call) => call.detailStatus) || !deepEqual(before, now));
}

const SHOWN_FIELDS = ['path', 'name', 'mimeType', 'kind', 'previewData'] as const;

function attachmentListsEqual(before: Attachment[] = [], now: Attachment[] = []): boolean {
  return (
    before.length === now.length &&
    now.every((file, index) =>
      SHOWN_FIELDS.every((field) => file[field] === before[index]?.[field]),
    )
  );
}
