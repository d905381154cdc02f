import { NoAnswerError } from '@/model/failure/noAnswer';
import type { RelayRequestFrame, RelayResponseFrame } from '@/model/relay/relayFrame';
import { generateTraceId } from '@/model/relay/traceId';

export const RELAY_RESPONSE_TIMEOUT_MS = 30_000;

export type SentRelayRequest = RelayRequestFrame & { id: string; traceId: string };

/** The request was sent, but the machine has not answered in time. */
export class RelayTimeoutError extends NoAnswerError {
  override name = 'RelayTimeoutError';

  constructor(requestId: string) {
    super(`Request ${requestId} timed out`);
  }
}

interface Waiting {
  resolve(response: RelayResponseFrame): void;
  reject(error: Error): void;
  timer: ReturnType<typeof setTimeout>;
}

/** One counter for the whole process, so that two requests of the same millisecond have different ids. */
let lastRequest = 0;

/** Adds a new request id and a new trace id to the frame. */
export function stampRelayRequest(frame: RelayRequestFrame, now: number): SentRelayRequest {
  lastRequest += 1;
  return { ...frame, id: `req_${now}_${lastRequest}`, traceId: generateTraceId() };
}

/** The socket was closed before the answer arrived. The machine may have received the request or not. */
export class RelayCutOffError extends NoAnswerError {
  constructor() {
    super('Client disconnected');
  }
}

/** The requests of one socket that wait for their answers. The client chooses the key of each request. */
export class RelayRequests {
  private readonly waiting = new Map<string, Waiting>();
  private onAllEnded: (() => void) | undefined;

  wait(key: string, requestId: string, timeoutMs: number): Promise<RelayResponseFrame> {
    return new Promise((resolve, reject) => {
      const timer = setTimeout(
        () => this.take(key)?.reject(new RelayTimeoutError(requestId)),
        timeoutMs,
      );
      this.waiting.set(key, { resolve, reject, timer });
    });
  }

  /** Does nothing if no request waits under this key. */
  answer(key: string, response: RelayResponseFrame): void {
    this.take(key)?.resolve(response);
  }

  /** Calls the function as soon as no request waits any more. */
  whenAllEnded(act: () => void): void {
    this.onAllEnded = act;
    if (this.waiting.size === 0) act();
  }

  failAll(): void {
    for (const key of [...this.waiting.keys()]) {
      this.take(key)?.reject(new RelayCutOffError());
    }
  }

  private take(key: string): Waiting | undefined {
    const waiting = this.waiting.get(key);
    if (waiting) clearTimeout(waiting.timer);
    if (this.waiting.delete(key) && this.waiting.size === 0) this.onAllEnded?.();
    return waiting;
  }
}
