import { unzlibSync } from 'fflate';
import type { Pixels } from './types';

const SIGNATURE_BYTES = 8;
/** Length and type before a chunk's data, and a checksum behind it. */
const CHUNK_FRAME_BYTES = 12;
/** Bytes per pixel, by the PNG's colour type. */
const PIXEL_BYTES: Record<number, number> = { 2: 3, 6: 4 };

/** Reads the PNGs that a phone writes: eight bits per colour, not interlaced, and without a palette. */
export function decodePng(file: Uint8Array): Pixels {
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength);
  const packed: Uint8Array[] = [];
  let [width, height, step] = [0, 0, 0];
  for (let at = SIGNATURE_BYTES; at + CHUNK_FRAME_BYTES <= file.length; ) {
    const length = view.getUint32(at);
    const type = String.fromCharCode(...file.subarray(at + 4, at + 8));
    const data = file.subarray(at + 8, at + 8 + length);
    if (type === 'IDAT') packed.push(data);
    if (type === 'IHDR' && data[8] === 8 && data[12] === 0) {
      width = view.getUint32(at + 8);
      height = view.getUint32(at + 12);
      step = PIXEL_BYTES[data[9] ?? 0] ?? 0;
    }
    at += CHUNK_FRAME_BYTES + length;
  }
  if (step === 0) throw new Error('This kind of PNG is not supported');

  const lines = unzlibSync(joined(packed));
  const lineBytes = 1 + width * step;
  const data = new Uint8ClampedArray(width * height * 4);
  let above = new Uint8Array(lineBytes - 1);
  for (let row = 0; row < height; row++) {
    const start = row * lineBytes;
    const line = lines.subarray(start + 1, start + lineBytes);
    restore(line, above, lines[start] ?? 0, step);
    paint(data.subarray(row * width * 4), line, step);
    above = line;
  }
  return { data, width, height };
}

function joined(parts: readonly Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let end = 0;
  for (const part of parts) {
    whole.set(part, end);
    end += part.length;
  }
  return whole;
}

/**
 * A line is stored as the difference from a prediction, which depends on the line's filter. This adds the
 * prediction.
 */
function restore(line: Uint8Array, above: Uint8Array, filter: number, step: number): void {
  for (let at = 0; at < line.length; at++) {
    const left = line[at - step] ?? 0;
    const up = above[at] ?? 0;
    const corner = above[at - step] ?? 0;
    line[at] = (line[at] ?? 0) + predicted(filter, left, up, corner);
  }
}

/** The filters 1 to 4 are called Sub, Up, Average and Paeth in the PNG standard. */
function predicted(filter: number, left: number, up: number, corner: number): number {
  if (filter === 1) return left;
  if (filter === 2) return up;
  if (filter === 3) return (left + up) >> 1;
  if (filter !== 4) return 0;
  const [fromLeft, fromUp] = [Math.abs(up - corner), Math.abs(left - corner)];
  const fromCorner = Math.abs(left + up - 2 * corner);
  if (fromLeft <= fromUp && fromLeft <= fromCorner) return left;
  return fromUp <= fromCorner ? up : corner;
}

/** Puts the pixels on white, because transparent parts would be read as black. */
function paint(pixels: Uint8ClampedArray, line: Uint8Array, step: number): void {
  for (let from = 0, to = 0; from < line.length; from += step, to += 4) {
    const cover = step === 4 ? (line[from + 3] ?? 0) / 255 : 1;
    for (let colour = 0; colour < 3; colour++) {
      pixels[to + colour] = 255 - cover * (255 - (line[from + colour] ?? 0));
    }
    pixels[to + 3] = 255;
  }
}
