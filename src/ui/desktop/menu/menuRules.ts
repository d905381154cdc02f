interface Size {
  width: number;
  height: number;
}

const gap = 4;
const margin = 8;

/** Moves a menu into the window. If the menu is too large, its upper left corner stays visible. */
const inside = (start: number, length: number, available: number): number =>
  Math.max(margin, Math.min(start, available - length - margin));

/**
 * Places a menu below its anchor, or above the anchor if there is not enough space below. The right edges
 * are aligned.
 */
export function desktopListMenuPosition(
  anchor: { x: number; y: number } & Size,
  viewport: Size,
  menu: Size,
): { left: number; top: number } {
  const below = anchor.y + anchor.height + gap;
  const fitsBelow = below + menu.height <= viewport.height - margin;
  return {
    left: inside(anchor.x + anchor.width - menu.width, menu.width, viewport.width),
    top: inside(fitsBelow ? below : anchor.y - menu.height - gap, menu.height, viewport.height),
  };
}

export const contextMenuPosition = (
  pointer: { x: number; y: number },
  viewport: Size,
  menu: Size,
): { left: number; top: number } => ({
  left: inside(pointer.x, menu.width, viewport.width),
  top: inside(pointer.y, menu.height, viewport.height),
});

/**
 * Returns the index of the item that gets the focus, or null if the key does not move the focus. `current`
 * is -1 if no item has the focus. In a text field, only the arrow keys move the focus, because Home and End
 * move the cursor.
 */
export function nextMenuIndex(
  key: string,
  current: number,
  count: number,
  inTextField = false,
): number | null {
  if (count === 0 || (inTextField && !key.startsWith('Arrow'))) return null;
  switch (key) {
    case 'ArrowDown':
      return (current + 1) % count;
    case 'ArrowUp':
      return current <= 0 ? count - 1 : current - 1;
    case 'Home':
      return 0;
    case 'End':
      return count - 1;
    default:
      return null;
  }
}

const SIDEWAYS: Record<string, string> = { ArrowRight: 'ArrowDown', ArrowLeft: 'ArrowUp' };

/** Like `nextMenuIndex`, but the left and right arrows work too: tabs and choices may be side by side. */
export const nextChoiceIndex = (key: string, current: number, count: number): number | null =>
  nextMenuIndex(SIDEWAYS[key] ?? key, current, count);
