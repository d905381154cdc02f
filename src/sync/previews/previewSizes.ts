import type { PictureSize } from '@/platform/images/types';

/** Those of the thumbnails that were asked for since the start, by their URIs. */
export const previewSizes = new Map<string, PictureSize>();
