import { crc32, deflateSync } from 'node:zlib';

export type Colour = [red: number, green: number, blue: number];

function chunk(type: string, data: Buffer): Buffer {
  const bytes = Buffer.concat([Buffer.alloc(4), Buffer.from(type), data, Buffer.alloc(4)]);
  bytes.writeUInt32BE(data.length);
  bytes.writeUInt32BE(crc32(bytes.subarray(4, -4)), bytes.length - 4);
  return bytes;
}

/** A picture in two colours. The pixels for which `isDrawn` is true have the second colour. */
export function palettePng(
  width: number,
  height: number,
  colours: [ground: Colour, drawing: Colour],
  isDrawn: (x: number, y: number) => boolean,
): Buffer {
  // Each row begins with a byte for its filter. 0 means no filter.
  const rows = Buffer.alloc((width + 1) * height);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) if (isDrawn(x, y)) rows[y * (width + 1) + 1 + x] = 1;
  }
  // Width and height are filled in below. 8 is the number of bits for each pixel. 3 means that a pixel's
  // value is the index of a colour in the palette.
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 3, 0, 0, 0]);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk('PLTE', Buffer.from(colours.flat())),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}
