/*
 * Short builders for recorded messages, which are written as steps without id or time. Once the
 * steps are in order, conversation() completes them. Fields in "more" are spread last, so they win
 * over the role and content given before.
 */
import type { ChatWebViewMessage, ChatWebViewToolCall } from '@/chat-page/channel';

/** A message that has no id and no time yet. */
export type Step = Omit<ChatWebViewMessage, 'id' | 'ts' | 'ephemeralFailure'>;

const TURN_PAUSE_MS = 4 * 60_000;
const STEP_PAUSE_MS = 500;

export const user = (content: string, more?: Partial<Step>): Step => ({
  role: 'user',
  content,
  ...more,
});

export const agent = (content: string, more?: Partial<Step>): Step => ({
  role: 'agent',
  content,
  ...more,
});

export const tool = (call: ChatWebViewToolCall): Step => agent('', { toolCalls: [call] });

export const shell = (command: string, result: string): Step =>
  tool({ name: 'shell', args: { command }, result, status: 'completed' });

export const fenced = (language: string, code: string) => `\`\`\`${language}\n${code}\n\`\`\``;

/** Gives the messages ids and times. The last one was sent just now. */
export function conversation(name: string, steps: Step[]): ChatWebViewMessage[] {
  const pause = ({ role }: Step) => (role === 'user' ? TURN_PAUSE_MS : STEP_PAUSE_MS);
  // Starts earlier by the sum of all pauses, each of which is added back before its step is
  // stamped. With one question and one answer, the question is 500 ms old and the answer is from
  // now.
  let ts = Date.now() - steps.reduce((sum, step) => sum + pause(step), 0);
  return steps.map((step, index) => {
    ts += pause(step);
    return { ...step, id: `${name}-${index}`, ts, ephemeralFailure: false };
  });
}
