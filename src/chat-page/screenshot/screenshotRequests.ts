import type { LongScreenshot } from '@/chat-page/chatWebViewProps';
import { randomUUID } from '@/platform/crypto';

const TIMEOUT_MS = 12_000;

/** The requests for long screenshots that the page has not answered yet. */
export function createScreenshotRequests() {
  const pending = new Map<string, (outcome: LongScreenshot | Error) => void>();
  const settle = (requestId: string, outcome: LongScreenshot | Error) =>
    pending.get(requestId)?.(outcome);

  return {
    settle,
    ask(send: (requestId: string) => void): Promise<LongScreenshot> {
      const requestId = randomUUID();
      return new Promise((resolve, reject) => {
        const timer = setTimeout(() => settle(requestId, new Error('timeout')), TIMEOUT_MS);
        pending.set(requestId, (outcome) => {
          clearTimeout(timer);
          pending.delete(requestId);
          if (outcome instanceof Error) reject(outcome);
          else resolve(outcome);
        });
        send(requestId);
      });
    },
    failAll(reason: string) {
      for (const requestId of pending.keys()) settle(requestId, new Error(reason));
    },
  };
}
