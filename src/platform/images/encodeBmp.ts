import type { Pixels } from './types';

const HEADER_BYTES = 66;

/** A BMP file: the pixels as they are, behind a header. */
export function encodeBmp({ data, width, height }: Pixels): Uint8Array<ArrayBuffer> {
  const file = new Uint8Array(HEADER_BYTES + data.length);
  const header = new DataView(file.buffer);
  const set = (at: number, ...values: number[]) => {
    for (const [index, value] of values.entries()) header.setInt32(at + index * 4, value, true);
  };
  file.set([0x42, 0x4d]);
  set(2, file.length);
  set(10, HEADER_BYTES);
  // Below zero, the height says that the first line comes first.
  set(14, 40, width, -height);
  // One layer of 32 bits a pixel, in which red, green and blue have these places.
  set(26, 1 | (32 << 16), 3);
  set(54, 0xff, 0xff00, 0xff0000);
  file.set(data, HEADER_BYTES);
  return file;
}
