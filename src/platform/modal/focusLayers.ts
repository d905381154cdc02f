import { isForInputMethod } from '@/model/screen/keyboardShortcut';
import { announcementLine } from '@/platform/screenReader';
import { focusWebModal, isShown, restoreWebModalFocus, trapWebModalTabKey } from './webModalFocus';

/**
 * A position to which the focus can return. If its control was removed, an element around the control gets
 * the focus.
 */
export interface Place {
  /** The control and the elements around it, from the inside out. */
  path: readonly HTMLElement[];
  /** For a control in a modal: the position from which the modal was opened. */
  before: Place | null;
}

interface Layer {
  element: HTMLElement;
  opener: Place | null;
  /** The last position of the focus in this modal. */
  place: Place | null;
  /** Called when Escape is pressed. */
  onRequestClose(): void;
}

/** The open modals. The last one is on top, and only this one may have the focus. */
const layers: Layer[] = [];

/**
 * The modals that are closing at this moment, and the positions that may get their focus, in order of
 * preference.
 */
let closing: { elements: HTMLElement[]; candidates: Place[] } | null = null;

export const isModalOpen = (): boolean => layers.length > 0;

/**
 * Makes everything inert except the top modal and the line with announcements. Without this, a screen
 * reader could leave the modal, because it moves without the focus.
 */
function makeRestInert(): void {
  const top = layers.at(-1)?.element;
  for (const part of document.body.children) {
    (part as HTMLElement).inert = !!top && part !== top && part !== announcementLine;
  }
}

const isFocusLost = (): boolean =>
  !document.activeElement || document.activeElement === document.body;

function placeOf(control: HTMLElement): Place {
  const path: HTMLElement[] = [];
  for (let at: HTMLElement | null = control; at && at !== document.body; at = at.parentElement) {
    path.push(at);
  }
  return { path, before: layers.find(({ element }) => element.contains(control))?.opener ?? null };
}

/**
 * The position of the focus, to which a modal that opens now returns the focus. While another modal is
 * closing, this is the position that will get that modal's focus.
 */
export function currentPlace(): Place | null {
  const { activeElement } = document;
  if (isFocusLost() || !(activeElement instanceof HTMLElement))
    return closing?.candidates[0] ?? null;
  return placeOf(activeElement);
}

const isInReach = (element: HTMLElement): boolean =>
  element.isConnected && (layers.at(-1)?.element.contains(element) ?? true);

const tryFocus = (element: HTMLElement): boolean =>
  isInReach(element) && restoreWebModalFocus(element) && document.activeElement === element;

/** The element around a removed control that has the focus in place of the control. */
let focusedRegion: HTMLElement | null = null;

/** True if the focus is on no visible control, so that it may be moved to a better place. */
export const isFocusFree = (): boolean =>
  isFocusLost() || document.activeElement === focusedRegion || !isShown(document.activeElement);

/**
 * Focuses an element that is not a control, in place of a removed control inside it. The next Tab goes on
 * from there, and Enter does nothing.
 */
function focusRegion(region: HTMLElement): boolean {
  if (!isInReach(region) || region.tabIndex >= 0) return false;
  const isOurs = !region.hasAttribute('tabindex');
  if (isOurs) region.tabIndex = -1;
  region.style.outline = 'none';
  focusedRegion = region;
  const releaseRegion = () => {
    if (isOurs) region.removeAttribute('tabindex');
    region.style.outline = '';
    focusedRegion = null;
  };
  region.addEventListener('blur', releaseRegion, { once: true });
  if (tryFocus(region)) return true;
  region.removeEventListener('blur', releaseRegion);
  releaseRegion();
  return false;
}

/**
 * Moves the focus to the first control that can take it: for each position its control, then the control
 * that opened the modal around it, and so on. If none can, focuses an element around one of them.
 */
function returnTo(places: readonly Place[]): void {
  const all = places.flatMap((place) => {
    const chain = [place];
    for (let at = place.before; at; at = at.before) chain.push(at);
    return chain;
  });
  if (all.some(({ path: [control] }) => control && tryFocus(control))) return;
  if (isFocusLost()) all.some(({ path }) => path.slice(1).some(focusRegion));
}

/**
 * Collects the modals that close at the same time, so that the focus moves only once: after the page has
 * changed, but before the next key press.
 */
function collectClosing(): NonNullable<typeof closing> {
  if (closing) return closing;
  const now = { elements: [], candidates: [] };
  closing = now;
  queueMicrotask(() => {
    const { elements, candidates } = now as NonNullable<typeof closing>;
    closing = null;
    const { activeElement } = document;
    // If the focus has already been moved out of the closed modals, it stays where it is.
    if (isFocusLost() || elements.some((one) => one.contains(activeElement))) returnTo(candidates);
  });
  return now;
}

/**
 * Call this when a modal closes, to focus this control instead of the one that had the focus when the modal
 * opened.
 */
export function giveFocusBackTo(control: unknown): void {
  if (control instanceof HTMLElement) collectClosing().candidates.unshift(placeOf(control));
}

function keepFocusInside({ target }: FocusEvent): void {
  const top = layers.at(-1);
  if (!top || !(target instanceof HTMLElement)) return;
  if (target === focusedRegion) return;
  if (top.element.contains(target)) top.place = placeOf(target);
  else if (top.place) returnTo([top.place]);
  else focusWebModal(top.element);
}

function handleKey(event: KeyboardEvent): void {
  const top = layers.at(-1);
  if (!top || isForInputMethod(event) || trapWebModalTabKey(event, top.element)) return;
  if (event.key !== 'Escape' || event.defaultPrevented) return;
  event.preventDefault();
  top.onRequestClose();
}

/** Listens in the capture phase, because text fields stop the propagation of their key presses. */
function handleKeyInField(event: KeyboardEvent): void {
  if (event.target instanceof Element && event.target.matches('input, textarea')) handleKey(event);
}

function listen(): void {
  document.addEventListener('focusin', keepFocusInside);
  document.addEventListener('keydown', handleKey);
  document.addEventListener('keydown', handleKeyInField, true);
}

function stopListening(): void {
  document.removeEventListener('focusin', keepFocusInside);
  document.removeEventListener('keydown', handleKey);
  document.removeEventListener('keydown', handleKeyInField, true);
}

/**
 * Moves the focus into a modal and keeps it there. Call the returned function when the modal closes: it
 * returns the focus to where it was before.
 */
export function openFocusLayer(
  element: HTMLElement,
  opener: Place | null,
  onRequestClose: () => void,
): () => void {
  const layer: Layer = { element, opener, place: null, onRequestClose };
  layers.push(layer);
  if (layers.length === 1) listen();
  const { activeElement } = document;
  if (activeElement instanceof HTMLElement && element.contains(activeElement)) {
    layer.place = placeOf(activeElement);
  } else {
    focusWebModal(element);
  }
  makeRestInert();

  // Finds a new place for the focus if the focused control was removed or disabled.
  const restoreLostFocus = () => {
    if (layers.at(-1) === layer && layer.place && isFocusFree()) returnTo([layer.place]);
  };
  const observer = new MutationObserver((changes) => {
    restoreLostFocus();
    // Looks again with the next frame, because a disabled button loses the focus only then.
    if (changes.some(({ type }) => type === 'attributes')) requestAnimationFrame(restoreLostFocus);
  });
  observer.observe(element, { childList: true, subtree: true, attributeFilter: ['disabled'] });

  return () => {
    observer.disconnect();
    layers.splice(layers.indexOf(layer), 1);
    if (layers.length === 0) stopListening();
    makeRestInert();
    const { elements, candidates } = collectClosing();
    elements.push(element);
    if (opener) candidates.push(opener);
  };
}
