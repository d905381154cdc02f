import type { FsDirectoryListing } from '@/model/machine/fsListing';
import { type Attachment, inferMimeTypeFromName } from '@/model/message/attachment';
import { joinBase64 } from '@/model/text/base64';
import { inChunks, listDirectory, type MachineFile, readText } from '@/sync/previews/machineFiles';
import { previewFailure } from '@/sync/previews/previewFailure';
import { PreviewIncompleteError, readFileChunks } from '@/sync/previews/readFileChunks';

export interface AttachmentPreviewResult {
  /** The text of a text file. */
  content: string | null;
  /** The URI of a picture's thumbnail; for PDF, audio and video a data URI. */
  data: string | null;
  /** Empty when the preview loaded. */
  error: string;
  directory?: FsDirectoryListing;
}

const UNABLE = 'Unable to load file preview';
const BINARY_TYPE = /^(application\/pdf$|audio\/|video\/)/i;
const UNTOLD_TYPE = /^(application\/octet-stream)?$/i;

export const previewOf = (result: Partial<AttachmentPreviewResult>): AttachmentPreviewResult => ({
  content: null,
  data: null,
  error: '',
  ...result,
});

export async function readFolderPreview(folder: MachineFile): Promise<AttachmentPreviewResult> {
  try {
    return previewOf({ directory: await listDirectory(folder) });
  } catch (error) {
    return previewOf({ error: previewFailure(error, 'Unable to load directory') });
  }
}

/** Of any file but a picture. */
export async function readFilePreview(
  file: MachineFile,
  { name, mimeType = '' }: Attachment,
): Promise<AttachmentPreviewResult> {
  const typeOfName = inferMimeTypeFromName(name);
  try {
    if (!BINARY_TYPE.test(mimeType) && !BINARY_TYPE.test(typeOfName)) {
      return previewOf({ content: await readText(file) });
    }
    const type = UNTOLD_TYPE.test(mimeType) ? typeOfName : mimeType;
    return previewOf({ data: await readDataUri(file, type) });
  } catch (error) {
    const isCutOff = error instanceof PreviewIncompleteError;
    return previewOf({ error: isCutOff ? UNABLE : previewFailure(error, UNABLE) });
  }
}

async function readDataUri(file: MachineFile, mimeType: string): Promise<string> {
  const parts: string[] = [];
  await readFileChunks(inChunks(file), (data) => parts.push(data));
  if (parts.length === 0) throw new PreviewIncompleteError();
  if (parts[0]?.startsWith('data:')) return parts.join('');
  return `data:${mimeType};base64,${joinBase64(parts)}`;
}
