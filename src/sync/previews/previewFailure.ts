import { IMAGE_PREVIEW_MAX_SIZE } from '@/sync/previews/previewLimits';
import { PreviewTooLargeError } from '@/sync/previews/readFileChunks';

/** The machine was asked for a file, and the path is a folder. */
export const isDirectoryReadError = (message: string): boolean =>
  /not a file|eisdir/i.test(message);

/** The text that a preview shows in place of the file. */
export function previewFailure(error: unknown, fallback: string): string {
  if (error instanceof PreviewTooLargeError) {
    const limit = formatSize(IMAGE_PREVIEW_MAX_SIZE);
    return `File too large to preview (${formatSize(error.size)}; max ${limit})`;
  }
  return (error instanceof Error && error.message) || fallback;
}

export function formatSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  const kibibytes = bytes / 1024;
  return kibibytes < 1024 ? `${kibibytes.toFixed(1)} KB` : `${(kibibytes / 1024).toFixed(1)} MB`;
}
