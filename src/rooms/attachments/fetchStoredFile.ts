import { orNoAnswer } from '@/model/failure/noAnswer';
import { withDeadline } from '@/service/http/requestDeadline';
import { STORAGE_REQUEST, transferLimitMs } from './storageAddress';

/** Downloads the whole file of a message, or rejects. */
export async function fetchStoredFile(
  address: string,
  byteSize: number | string,
): Promise<Uint8Array<ArrayBuffer>> {
  // On an iPhone, a connection that breaks during a download causes no error, so a deadline ends
  // the wait.
  const bytes = await withDeadline(transferLimitMs(Number(byteSize)), null, async (signal) => {
    const response = await orNoAnswer(fetch(address, { ...STORAGE_REQUEST, signal }));
    if (!response.ok) throw new Error('room_attachment_download_failed');
    return new Uint8Array(await orNoAnswer(response.arrayBuffer()));
  });
  if (bytes.length !== Number(byteSize)) throw new Error('room_attachment_download_size_changed');
  return bytes;
}
