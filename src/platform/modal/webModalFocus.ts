/**
 * An element that can take the focus. In a browser, a ref contains such an element; on a phone, it contains
 * a native view that has no `focus`.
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
  'iframe',
  '[tabindex]:not([tabindex="-1"])',
].join(',');

const offers = (target: unknown, operation: string): boolean =>
  typeof (target as Record<string, unknown> | null | undefined)?.[operation] === 'function';
const isFocusable = (target: unknown): target is Focusable => offers(target, 'focus');
const isContainer = (target: unknown): target is Container => offers(target, 'querySelectorAll');

/**
 * Whether an element is visible. Tab skips hidden elements, because they can't take the focus. In a guest's
 * browser without `checkVisibility`, every element counts as visible.
 */
export const isShown = (target: unknown): boolean =>
  !offers(target, 'checkVisibility') ||
  (target as Element).checkVisibility({ visibilityProperty: true });

/** Returns the visible controls in the order of the document. */
export const getWebModalFocusableElements = (container: unknown): Focusable[] =>
  isContainer(container)
    ? [...container.querySelectorAll(focusableSelector)].filter(isFocusable).filter(isShown)
    : [];

/**
 * Focuses the preferred element. Without one, focuses the first control in the container, or the container
 * itself.
 */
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
