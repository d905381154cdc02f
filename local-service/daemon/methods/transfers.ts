import type { DirectStart, DirectTransfers } from '../directTransfers';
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

/** Uploads into a folder that the person has chosen. */
export const directTransferMethods: Methods = {
  'fs.transfer.start': (request: DirectStart, { directTransfers }) =>
    directTransfers.start(request),

  'fs.transfer.chunk': (request: Parameters<DirectTransfers['chunk']>[0], { directTransfers }) =>
    directTransfers.chunk(request),

  'fs.transfer.finish': ({ transferId }: TransferRequest, { directTransfers }) =>
    directTransfers.finish(transferId),

  'fs.transfer.abort': ({ transferId }: TransferRequest, { directTransfers }) =>
    directTransfers.abort(transferId),
};
