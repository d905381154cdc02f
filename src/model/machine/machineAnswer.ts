import { errorMessage } from '@/model/failure/errorMessage';
import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { isRecord } from '@/model/value/isRecord';

type Payload = Record<string, unknown>;

/**
 * Thrown if the machine has refused a request, or if the service has refused it in place of the machine. Any
 * other error means that no answer came.
 */
export class MachineRefusal extends Error {
  override readonly name = 'MachineRefusal';

  constructor(
    message: string,
    readonly payload: Payload,
  ) {
    super(message);
  }
}

export const isMachineRefusal = (error: unknown): boolean =>
  error instanceof Error && error.name === 'MachineRefusal';

/** Whether the service has refused a request because it cannot reach the machine. */
export const isMachineAway = (error: unknown): boolean =>
  isMachineRefusal(error) && errorMessage(error) === 'machine_offline';

/** Thrown if there is no connection to a machine, so that a request was not sent. */
export class UnsentError extends Error {
  /** The desktop's bridge passes on this code, but not the class of an error. */
  readonly code = 'MACHINE_OFFLINE';
}

/** Whether a request has certainly not reached its machine. */
export const wasNotSent = (error: unknown): boolean =>
  isMachineAway(error) || (isRecord(error) && error.code === 'MACHINE_OFFLINE');

/**
 * Returns the payload of an answer, not yet validated. If the machine has refused the request, throws an
 * error with the machine's text, or with `refusalText` if there is none.
 */
export function payloadOf(
  answer: Pick<RelayResponseFrame, 'ok' | 'payload' | 'error'>,
  refusalText = '',
): Payload {
  const payload = isRecord(answer.payload) ? answer.payload : {};
  if (!answer.ok) throw new MachineRefusal(answer.error || refusalText, payload);
  return payload;
}
