import type { PictureSize } from '@/platform/images/types';

/** The sizes of the thumbnails that were loaded since the start, by their URIs. */
export const previewSizes = new Map<string, PictureSize>();
