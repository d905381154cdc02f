import { randomUUID } from '@/platform/crypto';
import { type DesktopBridgeResult, getDesktopFacet } from '@/platform/desktopHost/bridge';

/**
 * The error of a call that the desktop's host refused or could not carry out, with the host's own message.
 */
export class DesktopHostError extends Error {
  override name = 'DesktopHostError';

  constructor(
    readonly code: string,
    message: string,
    readonly retryable = false,
    readonly action?: string,
  ) {
    super(message);
  }
}

export type DesktopHostFailure = new (
  code: string,
  message: string,
  retryable?: boolean,
  action?: string,
) => DesktopHostError;

/** Returns the value of an answer, or throws its error as a `Failure`. */
export function unwrapDesktopResult(
  result: DesktopBridgeResult,
  Failure: DesktopHostFailure = DesktopHostError,
  unexplained = 'The desktop host gave no answer.',
): unknown {
  if (result?.ok) return result.value;
  const { code, message, retryable, action } = result?.error ?? {};
  throw new Failure(code || 'INVALID_OUTPUT', message || unexplained, retryable === true, action);
}

let waitUntilReady: () => Promise<void> | undefined = () => undefined;

/**
 * Makes every call to the host wait for the promise that `until` returns. If `until` returns no promise,
 * the call is sent at once.
 */
export function holdDesktopCalls(until: typeof waitUntilReady): void {
  waitUntilReady = until;
}

interface DesktopPortOptions {
  /** The start of each request's id. Without it, the ids are random. */
  prefix?: string;
  Failure: DesktopHostFailure;
  /** The message of the error when the host lacks a facet. */
  unavailable: string | { account?: string; sync?: string; data?: string };
}

/**
 * Returns functions that send calls to the host, each with its own id. They return the value of the answer,
 * which the caller has to validate. Each call looks the host up again, because the host may appear late.
 */
export function createDesktopPort({ prefix, Failure, unavailable }: DesktopPortOptions) {
  let sent = 0;
  const nextId = () => (prefix ? `${prefix}-${Date.now()}-${++sent}` : randomUUID());
  const missing = (facet: 'account' | 'sync' | 'data') =>
    new Failure(
      'BRIDGE_UNAVAILABLE',
      (typeof unavailable === 'string' ? unavailable : unavailable[facet]) ??
        'The desktop host is unavailable.',
    );

  return {
    async account(operation: string, input: Record<string, unknown> = {}): Promise<unknown> {
      const facet = getDesktopFacet('account', ['execute']);
      if (!facet) throw missing('account');
      await waitUntilReady();
      return unwrapDesktopResult(
        await facet.execute({ requestId: nextId(), operation, input }),
        Failure,
      );
    },

    async sync(operation: string, args: unknown[] = []): Promise<unknown> {
      const facet = getDesktopFacet('sync', ['getState', 'command', 'subscribe']);
      if (!facet) throw missing('sync');
      await waitUntilReady();
      return unwrapDesktopResult(
        await facet.command({ requestId: nextId(), operation, args }),
        Failure,
      );
    },

    async data(method: string, args: unknown[] = []): Promise<unknown> {
      const facet = getDesktopFacet('data', ['query']);
      if (!facet) throw missing('data');
      await waitUntilReady();
      return unwrapDesktopResult(await facet.query({ requestId: nextId(), method, args }), Failure);
    },
  };
}

export type DesktopPort = ReturnType<typeof createDesktopPort>;
