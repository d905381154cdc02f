import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { isRecord } from '@/model/value/isRecord';

type Payload = Record<string, unknown>;

/**
 * Thrown if the machine has refused a request, or if the service has refused it in place of the machine. Any
 * other error means that no answer came.
 */
export class MachineRefusal extends Error {
  constructor(
    message: string,
    readonly payload: Payload,
  ) {
    super(message);
  }
}

/** Whether the service has refused a request because it cannot reach the machine. */
export const isMachineAway = (error: unknown): boolean =>
  error instanceof MachineRefusal && error.message === 'machine_offline';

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
