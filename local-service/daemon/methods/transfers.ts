import type { Methods } from '../method';
import type { TransferStart, Transfers } from '../transfers';

interface TransferRequest {
  transferId: string;
}

/** Uploads to the machine. */
export const transferMethods: Methods = {
  'fs.transfer.start': (request: TransferStart, { transfers }) => transfers.start(request),

  'fs.transfer.chunk': (request: Parameters<Transfers['chunk']>[0], { transfers }) =>
    transfers.chunk(request),

  'fs.transfer.finish': ({ transferId }: TransferRequest, { transfers }) =>
    transfers.finish(transferId),

  'fs.transfer.abort': ({ transferId }: TransferRequest, { transfers }) =>
    transfers.abort(transferId),
};
