import { payloadOf } from '@/model/machine/machineAnswer';
import type { Proof } from '@/service/change';
import type { MachineAccess, MachineSend } from '@/sync/account/machineAccess';
import type { MachineChange, MachineRead } from '@/sync/account/machineRequestMethods';

type Payload = Record<string, unknown>;

/** Called with whole percentages. */
export type OnProgress = (percent: number) => void;

/** How long to wait for the answer to requests that take long. */
const RESPONSE_TIMEOUTS_MS = new Map([
  // The line may have become slow since the size of the chunk was chosen.
  ['fs.transfer.chunk', 120_000],
  ['fs.archive.zip', 120_000],
  ['fs.export.markdown-pdf', 120_000],
  // The machine downloads a browser for this.
  ['fs.export.markdown-pdf.setup', 600_000],
]);

async function payloadFrom<Method extends string>(
  send: MachineSend<Method>,
  method: Method,
  params: Payload,
  refusalText?: string,
): Promise<Payload> {
  const answer = await send(
    { type: 'req', method, params },
    { responseTimeoutMs: RESPONSE_TIMEOUTS_MS.get(method) },
  );
  return payloadOf(answer, refusalText);
}

/**
 * Sends a request and returns the payload of the answer, which still has to be validated. If the machine
 * refuses, throws an error with the machine's text or, if there is none, with `refusalText`.
 */
export const sendRequest = (
  send: MachineSend,
  method: MachineRead,
  params: Payload,
  refusalText?: string,
): Promise<Payload> => payloadFrom(send, method, params, refusalText);

/**
 * Like `sendRequest`, for a request that changes something. If the answer is lost, but `proof` shows that the
 * change was made, returns what `proof` has found, or an empty payload.
 */
export const sendChange = async (
  change: MachineAccess['change'],
  method: MachineChange,
  params: Payload,
  proof: Proof<Payload>,
  refusalText?: string,
): Promise<Payload> =>
  (await change((send) => payloadFrom(send, method, params, refusalText), proof)) ?? {};

/** Returns whole per cent. An empty file counts as complete. */
export const percentOf = (done: number, total: number): number =>
  total > 0 ? Math.min(100, Math.round((done / total) * 100)) : 100;

export const FILE_TRANSFER_CHUNK_BYTES = 1024 * 1024;
