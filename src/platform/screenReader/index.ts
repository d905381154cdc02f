/** So long an announcement stays in the page, where a slow screen reader finds it. */
const KEPT_MS = 10_000;

/** Nobody sees it, and it takes no room. */
const UNSEEN_LINE =
  'position:fixed;width:1px;height:1px;overflow:hidden;clip-path:inset(50%);white-space:pre;-webkit-user-select:none;user-select:none';

const page = typeof document === 'undefined' ? null : document;
/** A screen reader announces what is put into this line. A line that comes with its text stays silent. */
export const announcementLine = page?.createElement('div') ?? null;

if (page && announcementLine) {
  announcementLine.setAttribute('role', 'status');
  // Only what is new in the line is read: of two announcements at once, none takes the other's place.
  announcementLine.setAttribute('aria-atomic', 'false');
  announcementLine.style.cssText = UNSEEN_LINE;
  page.body.append(announcementLine);
}

/** Has a screen reader say something after its current sentence, without moving it. */
export function announce(text: string): void {
  if (!page || !announcementLine) return;
  const words = page.createElement('p');
  words.textContent = text;
  announcementLine.append(words);
  setTimeout(() => words.remove(), KEPT_MS);
}

/** Moves the screen reader to a view that is on screen; in a browser it follows the focus. */
export function focusForScreenReader(view: object | null): void {
  if (view instanceof HTMLElement) view.focus({ preventScroll: true });
}

/**
 * Moves a phone's screen reader to a menu that opens above its button. The screen reader goes from top to
 * bottom, and has passed that place. In a browser it follows the document, where the menu comes after
 * the button.
 */
export function leadScreenReaderTo(_view: object | null): void {}

/** How a button that stays pressed says so. */
export const pressedState = (isPressed: boolean | undefined) => ({ 'aria-pressed': isPressed });

/** Names a part of the page, such as a message. Each element in that part is still read by itself. */
export const partName = (name: string | undefined) => ({ 'aria-label': name });

/** Names an element on a phone, where the part around the element has no name. */
export const labelOnPhone = (_label: string | undefined) => ({});
