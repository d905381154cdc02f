import { type NativeModule, requireOptionalNativeModule } from 'expo';
import { File, Paths } from 'expo-file-system';
import {
  ImageManipulator,
  type ImageManipulatorContext,
  SaveFormat,
  type SaveOptions,
} from 'expo-image-manipulator';
import { Image, PixelRatio, Platform } from 'react-native';
import { os } from '@/platform/os';
import { decodePng } from './decodePng';
import type { DrawZoomed, ImageAction, PictureSize, Pixels, ThumbnailOptions } from './types';

/**
 * On Android, thumbnails are WebP files, which keep transparent parts. In a JPEG, Android would make these
 * parts black, and dark lines on them would vanish.
 */
const THUMBNAIL_FORMAT = os === 'android' ? SaveFormat.WEBP : SaveFormat.JPEG;

export const makeThumbnail = (uri: string, { width, quality }: ThumbnailOptions) =>
  edit(uri, [{ resize: { width } }], { format: THUMBNAIL_FORMAT, compress: quality });

/**
 * Whether a picture has to be loaded again when the person zooms it, because a view loads only about as many pixels as
 * the screen has. Before Android 9, the smaller copy has to do: a picture that is too large for the graphics chip is not
 * drawn there at all.
 */
export const reloadsForZoom = os === 'ios' || Number(Platform.Version) >= 28;

declare class ZoomedPicture extends NativeModule {
  /** All lengths are in pixels of the screen. */
  draw(
    uri: string,
    width: number,
    height: number,
    scale: number,
    x: number,
    y: number,
    background: string,
  ): ReturnType<DrawZoomed>;
}

/** The app's own native module (`modules/zoomed-picture`). Missing on iOS, where a view can draw large pictures. */
const zoomedPicture = requireOptionalNativeModule<ZoomedPicture>('ZoomedPicture');

export const drawZoomed: DrawZoomed = async (uri, { width, height, scale, x, y }, background) => {
  if (!zoomedPicture) return null;
  const ratio = PixelRatio.get();
  const size = [Math.round(width * ratio), Math.round(height * ratio)] as const;
  return zoomedPicture.draw(uri, ...size, scale, x * ratio, y * ratio, background);
};

export const readPictureSize = (uri: string): Promise<PictureSize> => Image.getSize(uri);

export async function editToJpeg(uri: string, actions: readonly ImageAction[], quality: number) {
  const options = { format: SaveFormat.JPEG, compress: quality };
  const file = os === 'android' && uri.endsWith('.png') ? await putOnWhite(uri, actions) : null;
  if (!file) return edit(uri, actions, options);
  return edit(file.uri, [], options).finally(() => file.delete());
}

/** In pixels. A larger picture would block a phone's JavaScript engine for seconds. */
const WIDTH_ON_WHITE = 512;
/** The value of byte 25 in a PNG that may be transparent. */
const COLOURS_WITH_ALPHA = 6;

/**
 * Edits the picture and puts it on white, which Android's picture editor can't do. Returns a file from
 * which that editor can make a JPEG, or null for a picture without transparency.
 */
async function putOnWhite(uri: string, actions: readonly ImageAction[]): Promise<File | null> {
  const resize = { width: WIDTH_ON_WHITE };
  const png = await edit(uri, [...actions, { resize }], { format: SaveFormat.PNG });
  if (png[25] !== COLOURS_WITH_ALPHA) return null;
  const file = new File(Paths.cache, 'on-white.bmp');
  file.write(encodeBmp(decodePng(png)));
  return file;
}

const BMP_HEADER_BYTES = 66;

function encodeBmp({ data, width, height }: Pixels): Uint8Array<ArrayBuffer> {
  const file = new Uint8Array(BMP_HEADER_BYTES + data.length);
  const header = new DataView(file.buffer);
  const set = (at: number, ...values: number[]) => {
    for (const [index, value] of values.entries()) header.setInt32(at + index * 4, value, true);
  };
  file.set([0x42, 0x4d]);
  set(2, file.length);
  set(10, BMP_HEADER_BYTES);
  // A negative height means that the top line comes first.
  set(14, 40, width, -height);
  // One layer with 32 bits per pixel, and the positions of red, green and blue in them.
  set(26, 1 | (32 << 16), 3);
  set(54, 0xff, 0xff00, 0xff0000);
  file.set(data, BMP_HEADER_BYTES);
  return file;
}

function edit(
  uri: string,
  actions: readonly ImageAction[],
  options: SaveOptions,
): Promise<Uint8Array<ArrayBuffer>> {
  const context = ImageManipulator.manipulate(uri);
  for (const action of actions) {
    if ('crop' in action) context.crop(action.crop);
    else context.resize(action.resize);
  }
  return save(context, options);
}

/** Returns the picture as a PNG. A picture with more than `mostPixels` pixels is shrunk to this number. */
export async function shrinkToPng(
  uri: string,
  mostPixels: number,
): Promise<Uint8Array<ArrayBuffer>> {
  const loading = ImageManipulator.manipulate(uri);
  const image = await loading.renderAsync().finally(() => loading.release());
  const context = ImageManipulator.manipulate(image);
  const scale = Math.sqrt(mostPixels / (image.width * image.height));
  if (scale < 1) context.resize({ width: Math.round(image.width * scale) });
  return save(context, { format: SaveFormat.PNG }).finally(() => image.release());
}

async function save(
  context: ImageManipulatorContext,
  options: SaveOptions,
): Promise<Uint8Array<ArrayBuffer>> {
  const image = await context.renderAsync().finally(() => context.release());
  const saved = await image.saveAsync(options).finally(() => image.release());
  // The manipulator can only write to a file. The file is deleted after it has been read.
  const file = new File(saved.uri);
  return file.bytes().finally(() => file.delete());
}
