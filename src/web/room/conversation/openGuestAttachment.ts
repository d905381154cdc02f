import type { RoomMessageAttachment } from '@/model/room/room';
import { openWhenKnown, pageOrigin, saveBlob } from '@/platform/browserPage';
import { fetchStoredFile } from '@/rooms/attachments/fetchStoredFile';
import { getServerUrl } from '@/service/http/serverAddress';

/** Types that hold no script. A second type behind a comma would count in place of the first. */
const LIFELESS = /^(?:(?:image|audio|video)\/[\w.-]+|application\/pdf|text\/plain) *(?:;[^,]*)?$/i;

/**
 * Shows the file in a page of its own. The address is still being asked for. At the origin of the
 * service or of the app itself, a script in the file would act in the guest's name: there a file that
 * may hold one is downloaded.
 */
export async function openGuestAttachment(
  address: Promise<string>,
  { name, mimeType, byteSize }: RoomMessageAttachment,
): Promise<void> {
  const isSafe = (url: string) => {
    const own = [new URL(getServerUrl()).origin, pageOrigin()];
    return LIFELESS.test(mimeType) || !own.includes(new URL(url).origin);
  };
  await openWhenKnown(address.then((url) => (isSafe(url) ? url : null)));
  const url = await address;
  if (!isSafe(url)) saveBlob(name, new Blob([await fetchStoredFile(url, byteSize)]));
}
