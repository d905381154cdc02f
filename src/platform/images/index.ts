import type { JpegOptions } from './types';

export async function resizeToJpeg(
  uri: string,
  { width, quality }: JpegOptions,
): Promise<Uint8Array<ArrayBuffer>> {
  const image = await createImageBitmap(await (await fetch(uri)).blob());
  try {
    const height = Math.max(1, Math.round((image.height * width) / image.width));
    const canvas = new OffscreenCanvas(width, height);
    const drawing = canvas.getContext('2d');
    if (!drawing) throw new Error('The picture is too large to draw');
    // JPEG knows no transparency, and dark lines would vanish on the black that it gives instead.
    drawing.fillStyle = 'white';
    drawing.fillRect(0, 0, width, height);
    drawing.imageSmoothingQuality = 'high';
    drawing.drawImage(image, 0, 0, width, height);
    const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality });
    return new Uint8Array(await jpeg.arrayBuffer());
  } finally {
    image.close();
  }
}
