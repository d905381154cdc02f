/*
 * Makes messages for seeded conversations without times, which `withTimes` adds afterwards in a
 * copy, 24 seconds apart.
 */
import { randomUUID } from 'node:crypto';
import type { SeedMessage } from '../daemon/daemon';

export const user = (text: string): SeedMessage => ({ role: 'user', payload: text });
export const agent = (text: string): SeedMessage => ({ role: 'agent', payload: text });

/**
 * The payload says that the result is omitted; the command and its result travel in `detail`
 * instead.
 */
export function tool(name: string, command: string, result: string): SeedMessage {
  // The message and the `toolCallId` in its payload share this id, so they can be matched.
  const id = randomUUID();
  const payload = JSON.stringify({
    v: 1,
    type: 'tool',
    name,
    toolCallId: id,
    detailRevision: 1,
    detailAvailable: true,
    resultOmitted: true,
    status: 'completed',
    durationMs: 420,
  });
  return { id, role: 'agent', payload, detail: { status: 'completed', command, result } };
}

/** Sets the times of the messages. The last one is `minutesAgo` minutes old. */
export function withTimes(minutesAgo: number, messages: SeedMessage[]): SeedMessage[] {
  const end = Date.now() - minutesAgo * 60_000;
  return messages.map((message, index) => ({
    ...message,
    ts: end - (messages.length - 1 - index) * 24_000,
  }));
}
