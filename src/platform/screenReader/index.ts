/** How long an announcement stays in the page, so that a slow screen reader finds it. */
const KEPT_MS = 10_000;

/** Makes the line invisible, but not for screen readers. */
const UNSEEN_LINE =
  'position:fixed;width:1px;height:1px;overflow:hidden;clip-path:inset(50%);white-space:pre;-webkit-user-select:none;user-select:none';

const page = typeof document === 'undefined' ? null : document;
/**
 * Screen readers read out each text that is added to this line. A new line would be ignored, so this one is
 * always in the page.
 */
export const announcementLine = page?.createElement('div') ?? null;

if (page && announcementLine) {
  announcementLine.setAttribute('role', 'status');
  // With "false", screen readers read only the new text in the line and not the whole line. So two
  // announcements at the same time are both heard once.
  announcementLine.setAttribute('aria-atomic', 'false');
  announcementLine.style.cssText = UNSEEN_LINE;
  page.body.append(announcementLine);
}

/** Makes the screen reader say a text after its current sentence, without moving to another place. */
export function announce(text: string): void {
  if (!page || !announcementLine) return;
  const entry = page.createElement('p');
  entry.textContent = text;
  announcementLine.append(entry);
  setTimeout(() => entry.remove(), KEPT_MS);
}

/** Does nothing, because browsers announce live regions by themselves. */
export const announceLiveText =
  (_text: string, _onAnnounced: () => void, _settlesMs?: number) => () => {};

/**
 * Moves the screen reader to a visible view. In a browser, this moves the keyboard's focus, which screen
 * readers follow.
 */
export function focusForScreenReader(view: object | null): void {
  if (view instanceof HTMLElement) view.focus({ preventScroll: true });
}

/**
 * Moves a phone's screen reader to a menu that opens above its button. Screen readers go from top to
 * bottom, and would miss the menu. Not needed in a browser, where the menu comes after the button in the
 * document.
 */
export function leadScreenReaderTo(_view: object | null): void {}

/** Tells screen readers whether a button that can be on or off is on. */
export const pressedState = (isPressed: boolean | undefined) => ({ 'aria-pressed': isPressed });

/**
 * Gives a part of the page a name, such as the author of a message. The elements inside are still read one
 * by one.
 */
export const partName = (name: string | undefined) => ({ 'aria-label': name });

/**
 * Gives an element a name on phones only, because `partName` can't name the part around the element there.
 */
export const labelOnPhone = (_label: string | undefined) => ({});
