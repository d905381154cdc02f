import { isDirectoryReadError } from '@/model/machine/isDirectoryReadError';
import type { Attachment } from '@/model/message/attachment';
import { bareMimeType } from '@/model/message/mediaTypes';
import {
  type AttachmentPreviewResult,
  failedPreview,
  previewOf,
} from '@/sync/previews/filePreview';
import { loadNativeImagePreview } from '@/sync/previews/imagePreviewCache';
import { inChunks } from '@/sync/previews/machineFiles';

export type ImageAttachment = Pick<Attachment, 'path'> &
  Partial<Pick<Attachment, 'mimeType' | 'previewData'>>;

export const previewKey = (machineId: string, { path }: { path: string }): string =>
  `${machineId}:${path}`;

export const isSvg = ({ path, mimeType = '' }: ImageAttachment): boolean =>
  /\.svg$/i.test(path) || bareMimeType(mimeType) === 'image/svg+xml';

/**
 * Returns the picture's thumbnail. With `refresh`, a new thumbnail is made, or the old one is returned if the
 * machine does not answer.
 */
export async function readImagePreview(
  machineId: string,
  image: ImageAttachment,
  refresh: boolean,
): Promise<AttachmentPreviewResult> {
  const { maxSize, readChunk } = inChunks({ machineId, path: image.path });
  const thumbnail = { cacheKey: previewKey(machineId, image), svg: isSvg(image), maxSize };
  let hasAnswered = false;
  try {
    const data = await loadNativeImagePreview({
      ...thumbnail,
      refresh,
      async readChunk(offset) {
        const chunk = await readChunk(offset);
        hasAnswered = true;
        return chunk;
      },
    });
    return previewOf({ data });
  } catch (failure) {
    const failed = failedPreview(failure);
    if (!refresh || hasAnswered || isDirectoryReadError(failed.error)) return failed;
    // Looks only for the old thumbnail. `readChunk` always fails, so that the machine is not asked again.
    return loadNativeImagePreview({ ...thumbnail, readChunk: () => Promise.reject(failure) }).then(
      (data) => previewOf({ data }),
      () => failed,
    );
  }
}
