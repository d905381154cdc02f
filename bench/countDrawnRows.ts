import type { Page } from 'playwright-core';

interface Fiber {
  child: Fiber | null;
  sibling: Fiber | null;
  alternate: Fiber | null;
  flags: number;
  memoizedProps: Record<string, unknown> | null;
}

declare global {
  /** The rows drawn since the count began. */
  var drawnRows: Set<unknown> | undefined;
  /** Whether any row was found since the page started. */
  var hasDrawnRows: boolean | undefined;
}

/**
 * Collects in `drawnRows` the rows that React draws. A component with one of the given props counts as a row.
 * This works in a release build too, because React always reports its changes to the developer tools.
 */
export function countDrawnRows(keyProps: string[]): void {
  const PERFORMED_WORK = 1;
  const visit = (first: Fiber | null) => {
    for (let fiber = first; fiber; fiber = fiber.sibling) {
      const key = keyProps.map((name) => fiber?.memoizedProps?.[name]).find(Boolean);
      if (key && fiber.flags & PERFORMED_WORK) {
        globalThis.hasDrawnRows = true;
        globalThis.drawnRows?.add(key);
      }
      // If nothing below a component has changed, React keeps the same child.
      if (fiber.child !== fiber.alternate?.child) visit(fiber.child);
    }
  };
  Object.assign(globalThis, {
    __REACT_DEVTOOLS_GLOBAL_HOOK__: {
      supportsFiber: true,
      inject: () => 1,
      onCommitFiberRoot: (_: number, root: { current: Fiber }) =>
        (globalThis.drawnRows || !globalThis.hasDrawnRows) && visit(root.current),
    },
  });
}

/**
 * Counts the rows that React draws during `act`. Returns NaN if no row was ever found in the page, because a
 * count of 0 would then look like a good result.
 */
export async function rowsDrawnBy(page: Page, act: () => unknown): Promise<number> {
  await page.evaluate(() => void Object.assign(globalThis, { drawnRows: new Set() }));
  await act();
  return page.evaluate(() =>
    globalThis.hasDrawnRows ? (globalThis.drawnRows?.size ?? Number.NaN) : Number.NaN,
  );
}
