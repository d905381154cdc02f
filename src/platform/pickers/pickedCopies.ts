import { cacheFolder } from '@/platform/files';

/** A phone's pickers put a copy of each chosen file into these two folders, and never delete it. */
export const pickedPictures = () => cacheFolder('ImagePicker');
const pickedDocuments = () => cacheFolder('DocumentPicker');

/** Called at a sign-out, and at the start of the app: no draft needs a copy from before the start. */
export async function deletePickedCopies(): Promise<void> {
  await Promise.allSettled([pickedPictures().clear(), pickedDocuments().clear()]);
}
