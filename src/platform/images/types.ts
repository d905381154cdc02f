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

/** How far a view has enlarged its picture from the middle, and then moved it. */
export interface Zoom {
  scale: number;
  x: number;
  y: number;
}

/** A picture that is drawn as a view of this size shows it. Null where a view can draw large pictures itself. */
export type DrawZoomed = (
  uri: string,
  view: Zoom & { width: number; height: number },
  background: string,
) => Promise<{ uri: string; pictureSize: PictureSize } | null>;
