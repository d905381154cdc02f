import { randomUUID } from '@/platform/crypto';
import { type DesktopBridgeResult, getDesktopFacet } from '@/platform/desktopHost/bridge';

/** A call that the desktop's host refused or could not carry out, in the host's own words. */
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

/** The value of an answer; a failure is raised as the caller's own kind of error. */
export function unwrapDesktopResult(
  result: DesktopBridgeResult,
  Failure: DesktopHostFailure = DesktopHostError,
  unexplained = 'The desktop host gave no answer.',
): unknown {
  if (result?.ok) return result.value;
  const { code, message, retryable, action } = result?.error ?? {};
  throw new Failure(code || 'INVALID_OUTPUT', message || unexplained, retryable === true, action);
}

let untilReady: () => Promise<void> | undefined = () => undefined;

/** Has every port ask this first. Nothing is to be waited for without a promise. */
export function holdDesktopCalls(until: typeof untilReady): void {
  untilReady = until;
}

interface DesktopPortOptions {
  /** Begins the id of each request. Without one the ids are random. */
  prefix?: string;
  Failure: DesktopHostFailure;
  /** What the failure says where the host lacks a facet. */
  unavailable: string | { account?: string; sync?: string; data?: string };
}

/**
 * One caller's way to the host: gives each request an id, and gives the value of the answer, which is
 * still to be read. The host may come later than the caller, so each call looks it up.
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
      await untilReady();
      return unwrapDesktopResult(
        await facet.execute({ requestId: nextId(), operation, input }),
        Failure,
      );
    },

    async sync(operation: string, args: unknown[] = []): Promise<unknown> {
      const facet = getDesktopFacet('sync', ['getState', 'command', 'subscribe']);
      if (!facet) throw missing('sync');
      await untilReady();
      return unwrapDesktopResult(
        await facet.command({ requestId: nextId(), operation, args }),
        Failure,
      );
    },

    async data(method: string, args: unknown[] = []): Promise<unknown> {
      const facet = getDesktopFacet('data', ['query']);
      if (!facet) throw missing('data');
      await untilReady();
      return unwrapDesktopResult(await facet.query({ requestId: nextId(), method, args }), Failure);
    },
  };
}

export type DesktopPort = ReturnType<typeof createDesktopPort>;
