import type { ChatWebViewMessage } from '@/chat-page/channel';
import {
  isFinalAgentMessage,
  isToolMessage,
  isWorkerSessionMessage,
} from '@/chat-page/page/message/messageText';

/**
 * One item of the transcript: a message, or several messages that are drawn as one block. `key` stays the
 * same while the item grows or changes.
 */
export type ChatRenderItem = {
  key: string;
  /** Times of the first and the last message. */
  ts: number;
  lastTs: number;
  /**
   * Whether the item belongs to the agent's reply to a message of the user. It is shown without a time.
   */
  continuesTurn?: boolean;
} & (
  | { type: 'message'; message: ChatWebViewMessage }
  | { type: 'tool-group'; messages: ChatWebViewMessage[] }
  /** What a manager agent said and did between its reports, folded. */
  | { type: 'collapsed-process'; messages: ChatWebViewMessage[] }
  /** A finished turn: its answer, with everything that led to it folded. */
  | {
      type: 'collapsed-run';
      /** All that is folded: the messages before the answer, and the tools after it. */
      messages: ChatWebViewMessage[];
      leadingMessages: ChatWebViewMessage[];
      finalMessage: ChatWebViewMessage;
      trailingTools: ChatWebViewMessage[];
    }
);

type Messages = readonly ChatWebViewMessage[];

/** The items of the whole transcript. Everything but the answer of a finished turn is folded. */
export function buildRenderItems(messages: Messages, isRunning: boolean): ChatRenderItem[] {
  const starts = messages.flatMap(({ role }, index) => (role === 'user' ? [index] : []));
  // The loaded history may begin in the middle of a turn.
  const items = buildProcessRenderItems(messages.slice(0, starts[0]));
  starts.forEach((start, turn) => {
    const [question, ...run] = messages.slice(start, starts[turn + 1]);
    if (!question) return;
    items.push(messageItem(question));
    if (run.some(isWorkerSessionMessage)) {
      items.push(...managerRunItems(run));
      return;
    }
    const isLive = isRunning && turn === starts.length - 1;
    for (const item of isLive ? buildProcessRenderItems(run) : finishedRunItems(question.id, run)) {
      items.push({ ...item, continuesTurn: true });
    }
  });
  return items;
}

/** Joins neighbouring tools into groups, and folds nothing. */
export function buildProcessRenderItems(messages: Messages): ChatRenderItem[] {
  return splitAt(
    messages,
    (message) => !isToolMessage(message),
    (tools) => (tools.length > 1 ? [groupItem('tool-group', tools)] : tools.map(messageItem)),
  );
}

function finishedRunItems(turnId: string, run: ChatWebViewMessage[]): ChatRenderItem[] {
  const answerIndex = run.findLastIndex(isFinalAgentMessage);
  const finalMessage = run[answerIndex];
  if (!finalMessage) {
    const onlyTools = run.length > 0 && run.every(isToolMessage);
    return onlyTools ? [groupItem('tool-group', run, turnId)] : buildProcessRenderItems(run);
  }
  const leadingMessages = run.slice(0, answerIndex);
  const trailingTools = run.slice(answerIndex + 1).filter(isToolMessage);
  if (!leadingMessages.length && !trailingTools.length) return [messageItem(finalMessage)];
  return [
    {
      type: 'collapsed-run',
      key: `collapsed-run-${turnId}`,
      ts: (leadingMessages[0] ?? finalMessage).ts,
      lastTs: (trailingTools.at(-1) ?? finalMessage).ts,
      messages: [...leadingMessages, ...trailingTools],
      leadingMessages,
      finalMessage,
      trailingTools,
    },
  ];
}

/**
 * The reports on workers and the manager's own answer are shown. The messages between them are folded.
 */
function managerRunItems(run: Messages): ChatRenderItem[] {
  const answer = run.findLast(
    (message) => isFinalAgentMessage(message) && !isWorkerSessionMessage(message),
  );
  return splitAt(
    run,
    (message) => message === answer || isWorkerSessionMessage(message),
    (between) =>
      between.every(isToolMessage)
        ? buildProcessRenderItems(between)
        : [groupItem('collapsed-process', between)],
  );
}

/** Messages for which `isAlone` is true become items. `join` makes items of the messages between them. */
function splitAt(
  messages: Messages,
  isAlone: (message: ChatWebViewMessage) => boolean,
  join: (between: ChatWebViewMessage[]) => ChatRenderItem[],
): ChatRenderItem[] {
  const items: ChatRenderItem[] = [];
  let between: ChatWebViewMessage[] = [];
  for (const message of messages) {
    if (isAlone(message)) {
      items.push(...join(between), messageItem(message));
      between = [];
    } else {
      between.push(message);
    }
  }
  return [...items, ...join(between)];
}

function messageItem(message: ChatWebViewMessage): ChatRenderItem {
  return { type: 'message', key: message.id, ts: message.ts, lastTs: message.ts, message };
}

function groupItem(
  type: 'tool-group' | 'collapsed-process',
  messages: ChatWebViewMessage[],
  id = messages[0]?.id,
): ChatRenderItem {
  const ts = messages[0]?.ts ?? 0;
  return { type, key: `${type}-${id}`, ts, lastTs: messages.at(-1)?.ts ?? ts, messages };
}
