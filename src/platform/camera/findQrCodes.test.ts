import { create } from 'qrcode';
import { expect, test } from 'vitest';
import { findQrCodes } from './findQrCodes';

const SIDE = 400;
const MODULE = 4;

/** A white picture with a QR code at each of these places. */
function picture(places: Record<string, [left: number, top: number]>) {
  const data = new Uint8ClampedArray(SIDE * SIDE * 4).fill(255);
  for (const [text, [left, top]] of Object.entries(places)) {
    const { modules } = create(text);
    for (let y = 0; y < modules.size * MODULE; y++) {
      for (let x = 0; x < modules.size * MODULE; x++) {
        const pixel = ((top + y) * SIDE + left + x) * 4;
        if (modules.get(Math.floor(y / MODULE), Math.floor(x / MODULE)))
          data.fill(0, pixel, pixel + 3);
      }
    }
  }
  return { data, width: SIDE, height: SIDE };
}

test.each<Parameters<typeof picture>[0]>([
  {},
  { 'pair:one': [160, 160] },
  { 'pair:left': [40, 150], 'qr:right': [260, 150] },
  { a: [30, 30], b: [270, 40], c: [40, 260], d: [260, 270] },
])('all codes in a picture are found: %j', (places) => {
  expect(findQrCodes(picture(places)).sort()).toEqual(Object.keys(places));
});
