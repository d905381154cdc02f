import type { Page } from 'playwright-core';

declare global {
  var rowMoves: number[];
}

/**
 * From now on, records how far the visible rows of a list move from one painted frame to the next. If rows
 * move by different distances, only the largest distance is recorded.
 */
export const recordRows = (page: Page, listTestId: string, rowSelector: string) =>
  page.evaluate(
    ([listTestId, rowSelector]) => {
      const moves: number[] = [];
      globalThis.rowMoves = moves;
      let before = new Map<Element, number>();
      function measure() {
        const view = document.querySelector(`[data-testid="${listTestId}"]`);
        if (!view) return;
        const { top, bottom } = view.getBoundingClientRect();
        const places = new Map<Element, number>();
        for (const row of view.querySelectorAll(rowSelector)) {
          const place = row.getBoundingClientRect();
          if (place.bottom > top && place.top < bottom) places.set(row, place.top - top);
        }
        const steps = [...places].flatMap(([row, y]) => {
          const was = before.get(row);
          return was === undefined ? [] : [y - was];
        });
        // None of the rows from the last frame is visible: the list has jumped.
        if (steps.length === 0 && before.size > 0) moves.push(Number.NEGATIVE_INFINITY);
        else moves.push(steps.reduce((most, by) => (Math.abs(by) > Math.abs(most) ? by : most), 0));
        before = places;
      }
      // This invisible element changes its width in every frame, so that its `ResizeObserver` measures the
      // rows in every frame. The observer runs after the layout and after all older observers, such as the
      // list's own, when the rows are in their final places.
      const probe = document.createElement('i');
      probe.style.cssText = 'position: fixed; width: 1px; height: 1px; visibility: hidden';
      document.body.append(probe);
      new ResizeObserver(measure).observe(probe);
      (function frame() {
        probe.style.width = probe.style.width === '1px' ? '2px' : '1px';
        requestAnimationFrame(frame);
      })();
    },
    [listTestId, rowSelector] as const,
  );

/** The recorded distance of each frame since the last call. */
export const recordedRows = (page: Page) => page.evaluate(() => globalThis.rowMoves.splice(0));
