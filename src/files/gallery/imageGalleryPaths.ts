import { type Attachment, buildAttachmentMeta } from '@/model/message/attachment';
import { isLocalResourceHref, resolveResourcePath } from '@/model/message/localResource';

const isLocalPath = (entry: unknown): entry is string =>
  typeof entry === 'string' && isLocalResourceHref(entry);

/** The paths on the machine of the pictures in one message, without duplicates. */
export function buildImageGalleryPaths(
  list: unknown,
  workDir: string,
  pathOf = (link: string): string => resolveResourcePath(link, workDir),
): string[] {
  return Array.isArray(list) ? [...new Set(list.filter(isLocalPath).map(pathOf))] : [];
}

/** Reads a route's `imagePaths`. The list is empty unless `path` is one of several pictures. */
export function parseImageGallery(
  json: string | undefined,
  path: string | undefined,
): Attachment[] {
  if (!json || !path) return [];
  let list: unknown;
  try {
    list = JSON.parse(json);
  } catch {
    return [];
  }
  if (!Array.isArray(list) || !list.every(isLocalPath)) return [];
  const paths = [...new Set(list)];
  if (paths.length < 2 || !paths.includes(path)) return [];
  return paths.map((entry) => buildAttachmentMeta({ path: entry, kind: 'image' }));
}

/** The page that is in view at a scroll offset. */
export function imagePageIndex(offset: number, pageWidth: number, pageCount: number): number {
  if (pageWidth <= 0 || pageCount <= 0 || !Number.isFinite(offset)) return 0;
  return Math.max(0, Math.min(pageCount - 1, Math.round(offset / pageWidth)));
}
