import jsQR, { type QRCode } from 'jsqr';
import type { Pixels } from '@/platform/images/types';

interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** The sizes of the parts that are searched, as shares of the picture's width and height. */
const PART_SHAPES = [
  [1, 1],
  [1 / 2, 1],
  [1, 1 / 2],
  [1 / 2, 1 / 2],
] as const;

export const readQrCode = ({ data, width, height }: Pixels): string | undefined =>
  jsQR(data, width, height)?.data;

/**
 * Finds every QR code in a picture. The decoder finds one code at most, and none if it mixes up the corners
 * of two codes. So it gets smaller and smaller parts of the picture, in which the codes found so far are
 * painted over.
 */
export function findQrCodes(picture: Pixels): string[] {
  const rest = { width: picture.width, height: picture.height, data: picture.data.slice() };
  const texts = new Set<string>();
  for (const box of partsOf(picture)) {
    for (;;) {
      const part = crop(rest, box);
      const code = jsQR(part.data, part.width, part.height);
      if (!code || texts.has(code.data)) break;
      texts.add(code.data);
      wipe(rest, box, code);
    }
  }
  return [...texts];
}

/** Neighbouring parts overlap by half, so that a code on the edge of one part lies inside the next. */
function* partsOf(picture: Pixels): Generator<Box> {
  const starts = (share: number) => (share === 1 ? [0] : [0, 1 / 4, 1 / 2]);
  for (const [across, down] of PART_SHAPES) {
    for (const top of starts(down)) {
      for (const left of starts(across)) {
        yield {
          left: Math.floor(left * picture.width),
          top: Math.floor(top * picture.height),
          width: Math.floor(across * picture.width),
          height: Math.floor(down * picture.height),
        };
      }
    }
  }
}

function crop(picture: Pixels, { left, top, width, height }: Box): Pixels {
  const data = new Uint8ClampedArray(width * height * 4);
  for (let row = 0; row < height; row++) {
    const start = ((top + row) * picture.width + left) * 4;
    data.set(picture.data.subarray(start, start + width * 4), row * width * 4);
  }
  return { data, width, height };
}

function wipe(picture: Pixels, box: Box, { location }: QRCode): void {
  const { topLeftCorner, topRightCorner, bottomLeftCorner, bottomRightCorner } = location;
  const corners = [topLeftCorner, topRightCorner, bottomLeftCorner, bottomRightCorner];
  const span = (values: number[], limit: number) =>
    [
      Math.max(0, Math.floor(Math.min(...values))),
      Math.min(limit, Math.ceil(Math.max(...values))),
    ] as const;
  const [left, right] = span(
    corners.map(({ x }) => box.left + x),
    picture.width,
  );
  const [top, bottom] = span(
    corners.map(({ y }) => box.top + y),
    picture.height,
  );
  for (let row = top; row < bottom; row++) {
    picture.data.fill(255, (row * picture.width + left) * 4, (row * picture.width + right) * 4);
  }
}
