import { cacheFolder } from '@/platform/files';

/** A phone's pickers put a copy of each chosen file into these two folders, and never delete it. */
export const pickedPictures = () => cacheFolder('ImagePicker');
const pickedDocuments = () => cacheFolder('DocumentPicker');

/** Called at the start of the app, when no draft needs a copy any more, and at a sign-out. */
export async function deletePickedCopies(): Promise<void> {
  await Promise.allSettled([pickedPictures().clear(), pickedDocuments().clear()]);
}
