import type { DrawZoomed, ImageAction, PictureSize, ThumbnailOptions } from './types';

type Picture = ImageBitmap | OffscreenCanvas;

export const makeThumbnail = (uri: string, { width, quality }: ThumbnailOptions) =>
  editToJpeg(uri, [{ resize: { width } }], quality);

export const reloadsForZoom: boolean = false;

export const drawZoomed: DrawZoomed = async () => null;

/** Throws an error for a file that is not a picture. */
export async function readPictureSize(uri: string): Promise<PictureSize> {
  const image = new Image();
  image.src = uri;
  await image.decode();
  return { width: image.naturalWidth, height: image.naturalHeight };
}

/** Applies the actions in their order. Throws an error for a file that is not a picture. */
export async function editToJpeg(
  uri: string,
  actions: readonly ImageAction[],
  quality: number,
): Promise<Uint8Array<ArrayBuffer>> {
  const image = await createImageBitmap(await (await fetch(uri)).blob());
  try {
    // Without any action, the picture is drawn in its own size.
    const [first = { resize: { width: image.width } }, ...others] = actions;
    const canvas = others.reduce(draw, draw(image, first));
    const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality });
    return new Uint8Array(await jpeg.arrayBuffer());
  } finally {
    image.close();
  }
}

function draw(picture: Picture, action: ImageAction): OffscreenCanvas {
  const { width, height = Math.max(1, Math.round((picture.height * width) / picture.width)) } =
    'crop' in action ? action.crop : action.resize;
  const canvas = new OffscreenCanvas(width, height);
  const drawing = canvas.getContext('2d');
  if (!drawing) throw new Error('The picture is too large to draw');
  // Puts the picture on white. In a JPEG, transparent parts would become black, and dark lines on them would
  // vanish.
  drawing.fillStyle = 'white';
  drawing.fillRect(0, 0, width, height);
  drawing.imageSmoothingQuality = 'high';
  if ('crop' in action) drawing.drawImage(picture, -action.crop.originX, -action.crop.originY);
  else drawing.drawImage(picture, 0, 0, width, height);
  return canvas;
}
