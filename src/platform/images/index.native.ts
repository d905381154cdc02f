import { File } from 'expo-file-system';
import { ImageManipulator, SaveFormat } from 'expo-image-manipulator';
import type { JpegOptions } from './types';

export async function resizeToJpeg(
  uri: string,
  { width, quality }: JpegOptions,
): Promise<Uint8Array<ArrayBuffer>> {
  const context = ImageManipulator.manipulate(uri);
  const image = await context
    .resize({ width })
    .renderAsync()
    .finally(() => context.release());
  const saved = await image
    .saveAsync({ format: SaveFormat.JPEG, compress: quality })
    .finally(() => image.release());
  // The manipulator only writes files, and would leave one behind for every picture.
  const file = new File(saved.uri);
  return file.bytes().finally(() => file.delete());
}
