import { crc32, deflateSync } from 'node:zlib';

type Colour = [red: number, green: number, blue: number];

const WIDTH = 640;
const HEIGHT = 360;
const MARGIN = 40;

function chunk(type: string, data: Buffer): Buffer {
  const bytes = Buffer.concat([Buffer.alloc(4), Buffer.from(type), data, Buffer.alloc(4)]);
  bytes.writeUInt32BE(data.length);
  bytes.writeUInt32BE(crc32(bytes.subarray(4, -4)), bytes.length - 4);
  return bytes;
}

/** A picture of one bar for each value. */
export function barChartPng(values: readonly number[], colour: Colour): Buffer {
  const GROUND = 0;
  const BAR = 1;
  // Each row begins with the byte of its filter, which is none.
  const rows = Buffer.alloc((WIDTH + 1) * HEIGHT, GROUND);
  const step = Math.floor((WIDTH - MARGIN) / values.length);
  for (const [index, value] of values.entries()) {
    const height = Math.round((value / Math.max(...values)) * (HEIGHT - 2 * MARGIN));
    for (let y = HEIGHT - MARGIN - height; y < HEIGHT - MARGIN; y++) {
      const left = y * (WIDTH + 1) + 1 + MARGIN + index * step;
      rows.fill(BAR, left, left + step - MARGIN);
    }
  }
  // After the size: eight bits a pixel, which name a colour of the palette.
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 3, 0, 0, 0]);
  header.writeUInt32BE(WIDTH, 0);
  header.writeUInt32BE(HEIGHT, 4);
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk('PLTE', Buffer.from([241, 245, 249, ...colour])),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}
