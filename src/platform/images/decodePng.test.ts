import { zlibSync } from 'fflate';
import { expect, test } from 'vitest';
import { decodePng } from './decodePng';

function chunk(type: string, data: ArrayLike<number>): number[] {
  const length = [data.length >> 24, data.length >> 16, data.length >> 8, data.length];
  return [...length, ...Buffer.from(type), ...Array.from(data), 0, 0, 0, 0];
}

/** A PNG that is three pixels wide. Each line begins with its filter. */
function png(kindOfColour: number, lines: number[][]): Uint8Array {
  const packed = zlibSync(Uint8Array.from(lines.flat()));
  return Uint8Array.from([
    ...[0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10],
    ...chunk('IHDR', [0, 0, 0, 3, 0, 0, 0, lines.length, 8, kindOfColour, 0, 0, 0]),
    // A chunk that the decoder has to skip.
    ...chunk('sBIT', [8, 8, 8]),
    ...chunk('IDAT', packed.subarray(0, 7)),
    ...chunk('IDAT', packed.subarray(7)),
    ...chunk('IEND', []),
  ]);
}

test('a line is decoded with each of the five filters', () => {
  // Without its filter, each line is 10 20 30, 40 50 60, 70 80 90.
  const picture = decodePng(
    png(2, [
      [0, 10, 20, 30, 40, 50, 60, 70, 80, 90],
      [1, 10, 20, 30, 30, 30, 30, 30, 30, 30],
      [2, 0, 0, 0, 0, 0, 0, 0, 0, 0],
      [3, 5, 10, 15, 15, 15, 15, 15, 15, 15],
      [4, 0, 0, 0, 0, 0, 0, 0, 0, 0],
    ]),
  );
  const line = [10, 20, 30, 255, 40, 50, 60, 255, 70, 80, 90, 255];
  expect([picture.width, picture.height]).toEqual([3, 5]);
  expect([...picture.data]).toEqual([line, line, line, line, line].flat());
});

test('transparent pixels become white', () => {
  const { data } = decodePng(png(6, [[0, 0, 0, 0, 0, 0, 0, 0, 255, 9, 9, 9, 0]]));
  expect([...data]).toEqual([255, 255, 255, 255, 0, 0, 0, 255, 255, 255, 255, 255]);
});

test('a PNG with a palette is refused', () => {
  expect(() => decodePng(png(3, [[0, 1, 2, 3]]))).toThrow('not supported');
});
