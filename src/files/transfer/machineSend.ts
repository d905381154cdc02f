import { MachineRefusal, payloadOf } from '@/model/machine/machineAnswer';
import type { RelayRequestFrame, RelayResponseFrame } from '@/model/relay/relayFrame';
import type { MachineWaits } from '@/sync/relay/connection/sendAcrossRenewal';

/** Carries one request to one machine. Fails when no answer comes. */
export type MachineSend = (
  frame: RelayRequestFrame,
  waits?: MachineWaits,
) => Promise<Pick<RelayResponseFrame, 'ok' | 'payload' | 'error'>>;

/** Takes whole percentages. */
export type OnProgress = (percent: number) => void;

/** What keeps a machine busy for longer than an answer usually takes. */
const RESPONSE_TIMEOUTS_MS = new Map([
  ['fs.archive.zip', 120_000],
  ['fs.export.markdown-pdf', 120_000],
  // Downloads a browser.
  ['fs.export.markdown-pdf.setup', 600_000],
]);

/** The answer's payload, still to be read. A refusal fails with its text, else with `refusalText`. */
export async function askThrough(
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
 * Asks for a change. Where no answer comes, `isMade` looks whether the machine has made the change all the
 * same; there is no payload then. A refusal is final.
 */
export async function changeThrough(
  send: MachineSend,
  method: string,
  params: Record<string, unknown>,
  isMade: () => Promise<boolean>,
  refusalText?: string,
): Promise<Record<string, unknown>> {
  try {
    return await askThrough(send, method, params, refusalText);
  } catch (error) {
    if (error instanceof MachineRefusal || !(await isMade().catch(() => false))) throw error;
    return {};
  }
}

/** An empty file is done at once. */
export const percentOf = (done: number, total: number): number =>
  total > 0 ? Math.min(100, Math.round((done / total) * 100)) : 100;

export const FILE_TRANSFER_CHUNK_BYTES = 1024 * 1024;
