import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { isRecord } from '@/model/value/isRecord';

type Payload = Record<string, unknown>;

/**
 * The machine has answered and refused the request. Any other failure of a request means that no answer
 * came.
 */
export class MachineRefusal extends Error {
  constructor(
    message: string,
    readonly payload: Payload,
  ) {
    super(message);
  }
}

/** The service answers "machine_offline" itself when it cannot reach the machine. */
export const isMachineAway = (error: unknown): boolean =>
  error instanceof MachineRefusal && error.message === 'machine_offline';

/**
 * The payload of an answer, not yet validated. A refusal throws, with the machine's text or else with
 * `refusalText`.
 */
export function payloadOf(
  answer: Pick<RelayResponseFrame, 'ok' | 'payload' | 'error'>,
  refusalText = '',
): Payload {
  const payload = isRecord(answer.payload) ? answer.payload : {};
  if (!answer.ok) throw new MachineRefusal(answer.error || refusalText, payload);
  return payload;
}
