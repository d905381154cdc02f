import type { RoomMessageAttachment } from '@/model/room/room';
import { openTabWhenKnown, pageOrigin, saveBlob } from '@/platform/browserPage';
import { fetchStoredFile } from '@/rooms/attachments/fetchStoredFile';
import { getServerUrl } from '@/service/http/serverAddress';

/**
 * Media types that can't contain scripts. No comma may follow, because browsers would use a second
 * type after the comma.
 */
const SCRIPTLESS =
  /^(?:(?:image|audio|video)\/[\w.-]+|application\/pdf|text\/plain) *(?:;[^,]*)?$/i;

/**
 * Opens an attachment in a new tab, as soon as its address is known. But a file from the origin of the
 * service or of this page is downloaded instead if it may contain scripts, because these could act as the
 * guest.
 */
export async function openGuestAttachment(
  address: Promise<string>,
  { name, mimeType, byteSize }: RoomMessageAttachment,
): Promise<void> {
  const isSafe = (url: string) => {
    const own = [new URL(getServerUrl()).origin, pageOrigin()];
    return SCRIPTLESS.test(mimeType) || !own.includes(new URL(url).origin);
  };
  await openTabWhenKnown(address.then((url) => (isSafe(url) ? url : null)));
  const url = await address;
  if (!isSafe(url)) saveBlob(name, new Blob([await fetchStoredFile(url, byteSize)]));
}
