import { errorMessage } from '@/model/failure/errorMessage';
import type { FsDirectoryListing } from '@/model/machine/fsListing';
import type { Attachment } from '@/model/message/attachment';
import { inferMimeTypeFromName } from '@/model/message/mediaTypes';
import { joinBase64 } from '@/model/text/base64';
import { inChunks, listDirectory, type MachineFile, readText } from '@/sync/previews/machineFiles';
import { PreviewIncompleteError, readFileChunks } from '@/sync/previews/readFileChunks';

export interface AttachmentPreviewResult {
  /** The text of a text file. */
  content: string | null;
  /** The URI of a picture or its thumbnail; for PDF, audio and video a data URI. */
  data: string | null;
  /** The error's own text, which must not be shown to the user. Empty if the preview was loaded. */
  error: string;
  directory?: FsDirectoryListing;
}

const BINARY_TYPE = /^(application\/pdf$|audio\/|video\/)/i;
/** Types that say nothing about the file. */
const UNKNOWN_TYPE = /^(application\/octet-stream)?$/i;

export const previewOf = (result: Partial<AttachmentPreviewResult>): AttachmentPreviewResult => ({
  content: null,
  data: null,
  error: '',
  ...result,
});

export const failedPreview = (error: unknown): AttachmentPreviewResult =>
  previewOf({ error: errorMessage(error) || 'preview_unavailable' });

export async function readFolderPreview(folder: MachineFile): Promise<AttachmentPreviewResult> {
  try {
    return previewOf({ directory: await listDirectory(folder) });
  } catch (error) {
    return failedPreview(error);
  }
}

/** Reads any file except pictures, which `imagePreview.ts` reads. */
export async function readFilePreview(
  file: MachineFile,
  { name, mimeType = '' }: Attachment,
): Promise<AttachmentPreviewResult> {
  const typeOfName = inferMimeTypeFromName(name);
  try {
    if (!BINARY_TYPE.test(mimeType) && !BINARY_TYPE.test(typeOfName)) {
      return previewOf({ content: await readText(file) });
    }
    const type = UNKNOWN_TYPE.test(mimeType) ? typeOfName : mimeType;
    return previewOf({ data: await readDataUri(file, type) });
  } catch (error) {
    return failedPreview(error);
  }
}

async function readDataUri(file: MachineFile, mimeType: string): Promise<string> {
  const parts: string[] = [];
  await readFileChunks(inChunks(file), (data) => parts.push(data));
  if (parts.length === 0) throw new PreviewIncompleteError();
  // The machine may also send a complete data URI.
  if (parts[0]?.startsWith('data:')) return parts.join('');
  return `data:${mimeType};base64,${joinBase64(parts)}`;
}
