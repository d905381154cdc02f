import { type Colour, palettePng } from './palettePng';

const WIDTH = 640;
const HEIGHT = 480;
const MARGIN = 40;

export function barChartPng(values: readonly number[], colour: Colour): Buffer {
  const step = Math.floor((WIDTH - MARGIN) / values.length);
  const tops = values.map((value) =>
    Math.round(HEIGHT - MARGIN - (value / Math.max(...values)) * (HEIGHT - 2 * MARGIN)),
  );
  return palettePng(WIDTH, HEIGHT, [[241, 245, 249], colour], (x, y) => {
    const bar = Math.floor((x - MARGIN) / step);
    const isInBar = x >= MARGIN && x < MARGIN + bar * step + step - MARGIN;
    return isInBar && y >= (tops[bar] ?? HEIGHT) && y < HEIGHT - MARGIN;
  });
}
