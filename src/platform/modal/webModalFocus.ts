/**
 * An element, which is what a ref contains in a browser. On a phone, a ref contains a native view without
 * these functions.
 */
interface Focusable {
  focus(options?: { preventScroll?: boolean }): void;
}

interface Container {
  querySelectorAll(selector: string): Iterable<unknown>;
  contains(other: unknown): boolean;
}

export interface TabKeyEvent {
  key: string;
  shiftKey: boolean;
  defaultPrevented: boolean;
  target: unknown;
  preventDefault(): void;
}

const focusableSelector = [
  'button:not([disabled])',
  '[href]',
  'input:not([disabled])',
  'select:not([disabled])',
  'textarea:not([disabled])',
  '[tabindex]:not([tabindex="-1"])',
].join(',');

const offers = (target: unknown, operation: string): boolean =>
  typeof (target as Record<string, unknown> | null | undefined)?.[operation] === 'function';
const isFocusable = (target: unknown): target is Focusable => offers(target, 'focus');
const isContainer = (target: unknown): target is Container => offers(target, 'querySelectorAll');

/**
 * A hidden element can't take the focus, and would stop Tab. A guest's browser may be too old for
 * `checkVisibility`: there, every element counts as visible.
 */
export const isShown = (target: unknown): boolean =>
  !offers(target, 'checkVisibility') ||
  (target as Element).checkVisibility({ visibilityProperty: true });

/** In document order. */
export const getWebModalFocusableElements = (container: unknown): Focusable[] =>
  isContainer(container)
    ? [...container.querySelectorAll(focusableSelector)].filter(isFocusable).filter(isShown)
    : [];

/** Focuses the preferred element, else the first one inside, else the container itself. */
export function focusWebModal(container: unknown, preferred?: unknown): Focusable | null {
  const target = [preferred, getWebModalFocusableElements(container)[0], container].find(
    isFocusable,
  );
  target?.focus();
  return target ?? null;
}

/** Gives the focus back without scrolling the page. */
export function restoreWebModalFocus(element: unknown): boolean {
  if (!isFocusable(element)) return false;
  element.focus({ preventScroll: true });
  return true;
}

/** Keeps Tab inside the container. Returns true when it has handled the key. */
export function trapWebModalTabKey(event: TabKeyEvent, container: unknown): boolean {
  if (event.key !== 'Tab' || event.defaultPrevented) return false;
  const elements = getWebModalFocusableElements(container);
  const position = elements.indexOf(event.target as Focusable);
  const isOutside = position < 0 || (isContainer(container) && !container.contains(event.target));
  const wraps = event.shiftKey ? position <= 0 : position === elements.length - 1;
  if (elements.length && !isOutside && !wraps) return false;
  event.preventDefault();
  const next = elements.at(event.shiftKey ? -1 : 0) ?? container;
  if (isFocusable(next)) next.focus();
  return true;
}
