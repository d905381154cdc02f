import type { Page } from 'playwright-core';

declare global {
  var rowMoves: number[];
}

/**
 * Notes from now on, in each frame as it is painted, how far the rows in sight have moved since the
 * frame before. Where they have moved apart, it is the longest way.
 */
export const recordRows = (page: Page, list: string, rows: string) =>
  page.evaluate(
    ([list, rows]) => {
      const moves: number[] = [];
      globalThis.rowMoves = moves;
      let before = new Map<Element, number>();
      function look() {
        const view = document.querySelector(`[data-testid="${list}"]`);
        if (!view) return;
        const { top, bottom } = view.getBoundingClientRect();
        const places = new Map<Element, number>();
        for (const row of view.querySelectorAll(rows)) {
          const place = row.getBoundingClientRect();
          if (place.bottom > top && place.top < bottom) places.set(row, place.top - top);
        }
        const steps = [...places].flatMap(([row, y]) => {
          const was = before.get(row);
          return was === undefined ? [] : [y - was];
        });
        // Nothing in sight that was there before: the list has jumped.
        if (steps.length === 0 && before.size > 0) moves.push(Number.NEGATIVE_INFINITY);
        else moves.push(steps.reduce((most, by) => (Math.abs(by) > Math.abs(most) ? by : most), 0));
        before = places;
      }
      // An observer of sizes is called when a frame has been laid out, after all that are older.
      const probe = document.createElement('i');
      probe.style.cssText = 'position: fixed; width: 1px; height: 1px; visibility: hidden';
      document.body.append(probe);
      new ResizeObserver(look).observe(probe);
      (function frame() {
        probe.style.width = probe.style.width === '1px' ? '2px' : '1px';
        requestAnimationFrame(frame);
      })();
    },
    [list, rows] as const,
  );

/** One number for each frame since the last call. */
export const recordedRows = (page: Page) => page.evaluate(() => globalThis.rowMoves.splice(0));
