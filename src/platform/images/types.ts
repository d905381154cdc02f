export interface JpegOptions {
  /** Pixels; the height follows from the picture's proportions. */
  width: number;
  /** From 0 to 1. */
  quality: number;
}
