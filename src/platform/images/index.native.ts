import { File } from 'expo-file-system';
import {
  ImageManipulator,
  type ImageManipulatorContext,
  SaveFormat,
  type SaveOptions,
} from 'expo-image-manipulator';
import type { ImageAction, JpegOptions } from './types';

export const resizeToJpeg = (uri: string, { width, quality }: JpegOptions) =>
  editToJpeg(uri, [{ resize: { width } }], quality);

export async function editToJpeg(
  uri: string,
  actions: readonly ImageAction[],
  quality: number,
): Promise<Uint8Array<ArrayBuffer>> {
  const context = ImageManipulator.manipulate(uri);
  for (const action of actions) {
    if ('crop' in action) context.crop(action.crop);
    else context.resize(action.resize);
  }
  return save(context, { format: SaveFormat.JPEG, compress: quality });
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
