import { MachineRefusal, payloadOf } from '@/model/machine/machineAnswer';
import type { RelayRequestFrame, RelayResponseFrame } from '@/model/relay/relayFrame';
import type { MachineWaits } from '@/sync/relay/connection/sendAcrossRenewal';

/** Sends one request to one machine. Throws if there is no answer. */
export type MachineSend = (
  frame: RelayRequestFrame,
  waits?: MachineWaits,
) => Promise<Pick<RelayResponseFrame, 'ok' | 'payload' | 'error'>>;

/** Called with whole percentages. */
export type OnProgress = (percent: number) => void;

/** How long to wait for the answer to requests that keep a machine busy for long. */
const RESPONSE_TIMEOUTS_MS = new Map([
  ['fs.archive.zip', 120_000],
  ['fs.export.markdown-pdf', 120_000],
  // The machine downloads a browser for this.
  ['fs.export.markdown-pdf.setup', 600_000],
]);

/**
 * Sends a request and returns the payload of the answer, which still has to be validated. If the machine
 * refuses, throws an error with the machine's text or, if there is none, with `refusalText`.
 */
export async function sendRequest(
  send: MachineSend,
  method: string,
  params: Record<string, unknown>,
  refusalText?: string,
): Promise<Record<string, unknown>> {
  const responseTimeoutMs = RESPONSE_TIMEOUTS_MS.get(method);
  const answer = await send({ type: 'req', method, params }, { responseTimeoutMs });
  return payloadOf(answer, refusalText);
}

/**
 * Sends a request that changes something on the machine. If there is no answer, `isMade` checks whether
 * the change was made all the same. If so, an empty payload is returned.
 */
export async function sendChange(
  send: MachineSend,
  method: string,
  params: Record<string, unknown>,
  isMade: () => Promise<boolean>,
  refusalText?: string,
): Promise<Record<string, unknown>> {
  try {
    return await sendRequest(send, method, params, refusalText);
  } catch (error) {
    if (error instanceof MachineRefusal || !(await isMade().catch(() => false))) throw error;
    return {};
  }
}

/** Returns whole per cent. An empty file counts as complete. */
export const percentOf = (done: number, total: number): number =>
  total > 0 ? Math.min(100, Math.round((done / total) * 100)) : 100;

export const FILE_TRANSFER_CHUNK_BYTES = 1024 * 1024;
