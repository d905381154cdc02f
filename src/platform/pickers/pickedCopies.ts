import { cacheFolder } from '@/platform/files';

/** Where a phone's pickers put a copy of each file that a person chooses. They never delete one. */
export const pickedPictures = () => cacheFolder('ImagePicker');
const pickedDocuments = () => cacheFolder('DocumentPicker');

/** For the start of the app, when no draft needs a copy any more, and for a sign-out. */
export async function deletePickedCopies(): Promise<void> {
  await Promise.allSettled([pickedPictures().clear(), pickedDocuments().clear()]);
}
