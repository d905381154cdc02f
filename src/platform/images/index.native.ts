import { File, Paths } from 'expo-file-system';
import {
  ImageManipulator,
  type ImageManipulatorContext,
  SaveFormat,
  type SaveOptions,
} from 'expo-image-manipulator';
import { Image } from 'react-native';
import { os } from '@/platform/os';
import { decodePng } from './decodePng';
import { encodeBmp } from './encodeBmp';
import type { ImageAction, PictureSize, ThumbnailOptions } from './types';

/** Android's JPEG is black where the picture was transparent, and dark lines would vanish there. */
const THUMBNAIL_FORMAT = os === 'android' ? SaveFormat.WEBP : SaveFormat.JPEG;

export const makeThumbnail = (uri: string, { width, quality }: ThumbnailOptions) =>
  edit(uri, [{ resize: { width } }], { format: THUMBNAIL_FORMAT, compress: quality });

/** Fails for a file that is no picture. */
export const readPictureSize = (uri: string): Promise<PictureSize> => Image.getSize(uri);

export async function editToJpeg(uri: string, actions: readonly ImageAction[], quality: number) {
  const options = { format: SaveFormat.JPEG, compress: quality };
  const file = os === 'android' && uri.endsWith('.png') ? await putOnWhite(uri, actions) : null;
  if (!file) return edit(uri, actions, options);
  return edit(file.uri, [], options).finally(() => file.delete());
}

/** Pixels. A larger picture would hold up a phone's script engine for seconds. */
const WIDTH_ON_WHITE = 512;
/** What stands at byte 25 of a PNG that may be transparent. */
const COLOURS_WITH_ALPHA = 6;

/**
 * The edited picture on a white ground, as a file for Android's picture editor, which has no such step.
 * Null for a picture without transparency.
 */
async function putOnWhite(uri: string, actions: readonly ImageAction[]): Promise<File | null> {
  const resize = { width: WIDTH_ON_WHITE };
  const png = await edit(uri, [...actions, { resize }], { format: SaveFormat.PNG });
  if (png[25] !== COLOURS_WITH_ALPHA) return null;
  const file = new File(Paths.cache, 'on-white.bmp');
  file.write(encodeBmp(decodePng(png)));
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

/** No edge is longer than `longest`. */
export async function shrinkToPng(uri: string, longest: number): Promise<Uint8Array<ArrayBuffer>> {
  const loading = ImageManipulator.manipulate(uri);
  const image = await loading.renderAsync().finally(() => loading.release());
  const context = ImageManipulator.manipulate(image);
  if (Math.max(image.width, image.height) > longest) {
    context.resize(image.width > image.height ? { width: longest } : { height: longest });
  }
  return save(context, { format: SaveFormat.PNG }).finally(() => image.release());
}

async function save(
  context: ImageManipulatorContext,
  options: SaveOptions,
): Promise<Uint8Array<ArrayBuffer>> {
  const image = await context.renderAsync().finally(() => context.release());
  const saved = await image.saveAsync(options).finally(() => image.release());
  // The manipulator only writes files, and would leave one behind for every picture.
  const file = new File(saved.uri);
  return file.bytes().finally(() => file.delete());
}
