import type { RelayResponseFrame } from '@/model/relay/relayFrame';
import { isRecord } from '@/model/value/isRecord';

type Payload = Record<string, unknown>;

/** The machine has answered, and said no. Any other failure of a request means that no answer came. */
export class MachineRefusal extends Error {
  constructor(
    message: string,
    readonly payload: Payload,
  ) {
    super(message);
  }
}

/** The service has answered in place of a machine that it does not reach. */
export const isMachineAway = (error: unknown): boolean =>
  error instanceof MachineRefusal && error.message === 'machine_offline';

/** What the answer carries, still to be read. A refusal fails with its text, else the given one. */
export function payloadOf(
  answer: Pick<RelayResponseFrame, 'ok' | 'payload' | 'error'>,
  refusalText = '',
): Payload {
  const payload = isRecord(answer.payload) ? answer.payload : {};
  if (!answer.ok) throw new MachineRefusal(answer.error || refusalText, payload);
  return payload;
}
