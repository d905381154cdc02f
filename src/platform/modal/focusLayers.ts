import { isForInputMethod } from '@/model/screen/keyboardShortcut';
import { announcementLine } from '@/platform/screenReader';
import { focusWebModal, isShown, restoreWebModalFocus, trapWebModalTabKey } from './webModalFocus';

/** Where the focus was, so that it finds back even when that is gone. */
export interface Place {
  /** The control, and what it lay in, from the inside out. */
  path: readonly HTMLElement[];
  /** For a control in a modal: where that was opened from. */
  before: Place | null;
}

interface Layer {
  element: HTMLElement;
  opener: Place | null;
  /** Where the focus was last. */
  place: Place | null;
  /** Escape was pressed. */
  onRequestClose(): void;
}

/** The modals that are open. The last one is on top, and alone may have the focus. */
const layers: Layer[] = [];

/** What closes in this moment, and who gets its focus: the first one that takes it. */
let closing: { elements: HTMLElement[]; heirs: Place[] } | null = null;

export const isModalOpen = (): boolean => layers.length > 0;

/** Whoever moves through the page without the focus, as a screen reader does, meets the top alone. */
function shieldPage(): void {
  const top = layers.at(-1)?.element;
  for (const part of document.body.children) {
    (part as HTMLElement).inert = !!top && part !== top && part !== announcementLine;
  }
}

const isAdrift = (): boolean => !document.activeElement || document.activeElement === document.body;

function placeOf(control: HTMLElement): Place {
  const path: HTMLElement[] = [];
  for (let at: HTMLElement | null = control; at && at !== document.body; at = at.parentElement) {
    path.push(at);
  }
  return { path, before: layers.find(({ element }) => element.contains(control))?.opener ?? null };
}

/** For a modal that is about to open. */
export function currentPlace(): Place | null {
  const { activeElement } = document;
  if (isAdrift() || !(activeElement instanceof HTMLElement)) return closing?.heirs[0] ?? null;
  return placeOf(activeElement);
}

const isInReach = (element: HTMLElement): boolean =>
  element.isConnected && (layers.at(-1)?.element.contains(element) ?? true);

const takesFocus = (element: HTMLElement): boolean =>
  isInReach(element) && restoreWebModalFocus(element) && document.activeElement === element;

/** A part of the page that has the focus in place of a control. */
let standIn: HTMLElement | null = null;

/** Nobody has chosen where it is, and whoever has a good place for it may take it. */
export const isFocusFree = (): boolean =>
  isAdrift() || document.activeElement === standIn || !isShown(document.activeElement);

/** The next Tab goes on from there, and Enter presses nothing. */
function standsIn(region: HTMLElement): boolean {
  if (!isInReach(region) || region.tabIndex >= 0) return false;
  const isOurs = !region.hasAttribute('tabindex');
  if (isOurs) region.tabIndex = -1;
  region.style.outline = 'none';
  standIn = region;
  const leave = () => {
    if (isOurs) region.removeAttribute('tabindex');
    region.style.outline = '';
    standIn = null;
  };
  region.addEventListener('blur', leave, { once: true });
  if (takesFocus(region)) return true;
  region.removeEventListener('blur', leave);
  leave();
  return false;
}

/** To the control, else to that which opened what is gone, else to what stood around them. */
function returnTo(places: readonly Place[]): void {
  const all = places.flatMap((place) => {
    const chain = [place];
    for (let at = place.before; at; at = at.before) chain.push(at);
    return chain;
  });
  if (all.some(({ path: [control] }) => control && takesFocus(control))) return;
  if (isAdrift()) all.some(({ path }) => path.slice(1).some(standsIn));
}

/** After the page has changed, and before the next key. */
function atClosing(): NonNullable<typeof closing> {
  if (closing) return closing;
  const now = { elements: [], heirs: [] };
  closing = now;
  queueMicrotask(() => {
    const { elements, heirs } = now as NonNullable<typeof closing>;
    closing = null;
    const { activeElement } = document;
    // Somebody may have moved it already.
    if (isAdrift() || elements.some((one) => one.contains(activeElement))) returnTo(heirs);
  });
  return now;
}

/** For a modal that closes: in place of the control that had the focus when it opened. */
export function giveFocusBackTo(control: unknown): void {
  if (control instanceof HTMLElement) atClosing().heirs.unshift(placeOf(control));
}

function holdFocus({ target }: FocusEvent): void {
  const top = layers.at(-1);
  if (!top || !(target instanceof HTMLElement)) return;
  if (target === standIn) return;
  if (top.element.contains(target)) top.place = placeOf(target);
  else if (top.place) returnTo([top.place]);
  else focusWebModal(top.element);
}

function answerKey(event: KeyboardEvent): void {
  const top = layers.at(-1);
  if (!top || isForInputMethod(event) || trapWebModalTabKey(event, top.element)) return;
  if (event.key !== 'Escape' || event.defaultPrevented) return;
  event.preventDefault();
  top.onRequestClose();
}

/** On the way down, because text fields keep their key presses to themselves. */
function answerKeyInField(event: KeyboardEvent): void {
  if (event.target instanceof Element && event.target.matches('input, textarea')) answerKey(event);
}

function listen(): void {
  document.addEventListener('focusin', holdFocus);
  document.addEventListener('keydown', answerKey);
  document.addEventListener('keydown', answerKeyInField, true);
}

function rest(): void {
  document.removeEventListener('focusin', holdFocus);
  document.removeEventListener('keydown', answerKey);
  document.removeEventListener('keydown', answerKeyInField, true);
}

/** Brings the focus into a modal and holds it there, until the returned function gives it back. */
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
  shieldPage();

  // The control that had the focus may vanish, as a row does with its page, or rest for a while.
  const keepFocus = () => {
    if (layers.at(-1) === layer && layer.place && isFocusFree()) returnTo([layer.place]);
  };
  const observer = new MutationObserver((changes) => {
    keepFocus();
    // A disabled button loses the focus only with the next frame.
    if (changes.some(({ type }) => type === 'attributes')) requestAnimationFrame(keepFocus);
  });
  observer.observe(element, { childList: true, subtree: true, attributeFilter: ['disabled'] });

  return () => {
    observer.disconnect();
    layers.splice(layers.indexOf(layer), 1);
    if (layers.length === 0) rest();
    shieldPage();
    const { elements, heirs } = atClosing();
    elements.push(element);
    if (opener) heirs.push(opener);
  };
}
