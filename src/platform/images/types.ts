/** In pixels. */
export interface PictureSize {
  width: number;
  height: number;
}

export interface ThumbnailOptions {
  /** In pixels. The height follows from the picture's proportions. */
  width: number;
  /** From 0 to 1. */
  quality: number;
}

/** In pixels. A resize without a height keeps the proportions. */
export type ImageAction =
  | { crop: { originX: number; originY: number; width: number; height: number } }
  | { resize: { width: number; height?: number } };

/** Four bytes per pixel (red, green, blue, opacity), row by row. */
export interface Pixels {
  data: Uint8ClampedArray;
  width: number;
  height: number;
}
