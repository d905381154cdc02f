import { withDeadline } from '@/service/http/requestDeadline';
import { STORAGE_REQUEST, transferLimitMs } from './storageAddress';

/** Gives the file of a message whole, or fails. */
export async function fetchStoredFile(
  address: string,
  byteSize: number | string,
): Promise<Uint8Array<ArrayBuffer>> {
  // An iPhone never tells that a connection has broken in the middle of a file.
  const bytes = await withDeadline(transferLimitMs(Number(byteSize)), null, async (signal) => {
    const response = await fetch(address, { ...STORAGE_REQUEST, signal });
    if (!response.ok) throw new Error('room_attachment_download_failed');
    return new Uint8Array(await response.arrayBuffer());
  });
  if (bytes.length !== Number(byteSize)) throw new Error('room_attachment_download_size_changed');
  return bytes;
}
