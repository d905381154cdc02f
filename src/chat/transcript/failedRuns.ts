import type { ChatMessage } from '@/model/message/chatMessage';

/** Whether the agent has begun to answer the message at `index`. */
export const isAnswered = (messages: readonly ChatMessage[], index: number): boolean =>
  messages[index + 1]?.role === 'agent';

/**
 * Corrects the status of messages whose turn has failed after the agent had begun to answer. Their status is
 * "error", which is shown as "Send failed". But they did arrive, and the person must not repeat the command.
 * So the status becomes "sent" if the agent has said what went wrong, and otherwise "run_failed".
 */
export function withFailedRuns(messages: readonly ChatMessage[]): readonly ChatMessage[] {
  const failedRun = ({ role, status }: ChatMessage, index: number) =>
    role === 'user' && status === 'error' && isAnswered(messages, index);
  if (!messages.some(failedRun)) return messages;
  return messages.map((message, index) => {
    if (!failedRun(message, index)) return message;
    const next = messages.findIndex(({ role }, at) => at > index && role === 'user');
    const turn = messages.slice(index + 1, next < 0 ? undefined : next);
    const isTold =
      message.deliveryState === 'cancelled' || turn.some(({ status }) => status === 'error');
    return { ...message, status: isTold ? 'sent' : 'run_failed', error: undefined };
  });
}
