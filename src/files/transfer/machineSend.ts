import { payloadOf } from '@/model/machine/machineAnswer';
import type { RelayRequestFrame, RelayResponseFrame } from '@/model/relay/relayFrame';

/** Carries one request to one machine. Fails when no answer comes. */
export type MachineSend = (
  frame: RelayRequestFrame,
) => Promise<Pick<RelayResponseFrame, 'ok' | 'payload' | 'error'>>;

/** Takes whole percentages. */
export type OnProgress = (percent: number) => void;

/** The answer's payload, still to be read. A refusal fails with its text, else with `refusalText`. */
export async function askThrough(
  send: MachineSend,
  method: string,
  params: Record<string, unknown>,
  refusalText?: string,
): Promise<Record<string, unknown>> {
  return payloadOf(await send({ type: 'req', method, params }), refusalText);
}

/** An empty file is done at once. */
export const percentOf = (done: number, total: number): number =>
  total > 0 ? Math.min(100, Math.round((done / total) * 100)) : 100;

export const FILE_TRANSFER_CHUNK_BYTES = 1024 * 1024;
