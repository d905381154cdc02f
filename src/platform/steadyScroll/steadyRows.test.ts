import { expect, test } from 'vitest';
import { SteadyRows } from './steadyRows';

/** A view with rows of these heights. As in a browser, it can't be scrolled beyond the end of its rows. */
function layOut(viewHeight: number, heights: number[]) {
  let top = 0;
  const heightOf = (some: number[]) => some.reduce((sum, height) => sum + height, 0);
  const view = {
    clientHeight: viewHeight,
    get scrollHeight() {
      return heightOf(heights);
    },
    get scrollTop() {
      top = Math.min(top, this.scrollHeight - viewHeight);
      return top;
    },
    set scrollTop(to: number) {
      top = to;
    },
    getBoundingClientRect: () => ({ top: 0 }),
  };
  const rows = heights.map((_, index) => ({
    isConnected: true,
    getBoundingClientRect: () => ({
      top: heightOf(heights.slice(0, index)) - view.scrollTop,
      height: heights[index],
    }),
  }));
  return { view: view as unknown as HTMLElement, rows: rows as unknown as Element[] };
}

test('after the last row has become shorter, the next row does not move the others', () => {
  const heights = [100, 100, 100, 100, 100];
  const { view, rows } = layOut(300, heights);
  const steadyRows = new SteadyRows(view, () => rows, 0);
  const paint = () => {
    steadyRows.keep();
    steadyRows.painted();
    return view.scrollTop;
  };
  expect(paint()).toBe(200);
  heights[4] = 65;
  expect(paint()).toBe(165);
  heights.push(100);
  expect(paint()).toBe(165);
});
