import { File } from 'expo-file-system';
import { ImageManipulator, SaveFormat } from 'expo-image-manipulator';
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
  const image = await context.renderAsync().finally(() => context.release());
  const saved = await image
    .saveAsync({ format: SaveFormat.JPEG, compress: quality })
    .finally(() => image.release());
  // The manipulator only writes files, and would leave one behind for every picture.
  const file = new File(saved.uri);
  return file.bytes().finally(() => file.delete());
}
