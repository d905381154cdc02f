import { type RefObject, useEffect, useInsertionEffect } from 'react';
import { hasKeyboard, isEditable, isForInputMethod } from '@/ui/input/keyboard';
import { useLatest } from '@/ui/useLatest';
import { focusWebModal, restoreWebModalFocus, trapWebModalTabKey } from './webModalFocus';

interface EscapeBinding {
  handler: () => void;
  includeEditable: boolean;
}

/** The binding made last answers, so that a menu closes before the dialog that it lies on. */
const escapeBindings: EscapeBinding[] = [];

function answerEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.defaultPrevented || isForInputMethod(event)) return;
  const binding = escapeBindings.at(-1);
  if (!binding || (!binding.includeEditable && isEditable(event.target))) return;
  event.preventDefault();
  window.addEventListener('keyup', swallowEscape, { capture: true, once: true });
  binding.handler();
}

/** On the way down, because text fields keep their key presses to themselves. */
function answerEscapeInField(event: KeyboardEvent): void {
  if (isEditable(event.target)) answerEscape(event);
}

/** A modal beneath would take the release of the same press for its own. */
function swallowEscape(event: KeyboardEvent): void {
  if (event.key === 'Escape') event.stopPropagation();
}

/** Calls the handler for Escape while `active`; with `includeEditable` also out of a text field. */
export function useEscapeKey(
  active: boolean,
  handler: () => void,
  { includeEditable = false }: { includeEditable?: boolean } = {},
): void {
  const latest = useLatest(handler);

  useEffect(() => {
    if (!hasKeyboard || !active) return;
    const binding = { handler: () => latest()(), includeEditable };
    if (escapeBindings.push(binding) === 1) {
      document.addEventListener('keydown', answerEscape);
      document.addEventListener('keydown', answerEscapeInField, true);
    }
    return () => {
      escapeBindings.splice(escapeBindings.indexOf(binding), 1);
      if (escapeBindings.length > 0) return;
      document.removeEventListener('keydown', answerEscape);
      document.removeEventListener('keydown', answerEscapeInField, true);
    };
  }, [active, includeEditable, latest]);
}

/** What a modal's `onRequestClose` gets: the system's back on the phone, elsewhere Escape does it. */
export function useRequestClose(active: boolean, handler: () => void): (() => void) | undefined {
  useEscapeKey(active, handler, { includeEditable: true });
  return hasKeyboard ? undefined : handler;
}

/** Whether nobody chose where the focus is: a modal beneath takes it back for any of its controls. */
function isAstray(before: Element | null): boolean {
  const { activeElement, body } = document;
  if (!activeElement || activeElement === body) return true;
  return !!before?.closest('[aria-modal=true]')?.contains(activeElement);
}

/**
 * Gives the focus back to where it was before a modal took it, unless it has gone elsewhere since.
 * The modal's own attempt finds the focus already inside. For what is mounted as long as the modal.
 */
export function useReturnedFocus(): void {
  // A layout effect would come after a field that focuses itself.
  useInsertionEffect(() => {
    if (!hasKeyboard) return;
    const before = document.activeElement;
    const giveBack = () => {
      if (isAstray(before)) restoreWebModalFocus(before);
    };
    return () => {
      // At once for the next key, and again once a modal beneath has taken it.
      queueMicrotask(giveBack);
      requestAnimationFrame(giveBack);
    };
  }, []);
}

export interface WebModalFocusOptions {
  visible: boolean;
  containerRef: RefObject<object | null>;
  initialFocusRef?: RefObject<object | null>;
  returnFocusRef?: RefObject<object | null>;
  /** Another modal lies above this one and has the focus. */
  suspended?: boolean;
}

/** A modal beneath may hold the focus for some frames more, and takes it back at once. */
function takeFocus({ containerRef, initialFocusRef }: WebModalFocusOptions): () => void {
  let triesLeft = 10;
  const attempt = () => {
    const taken = focusWebModal(containerRef.current, initialFocusRef?.current);
    triesLeft -= 1;
    if (taken !== document.activeElement && triesLeft > 0) frame = requestAnimationFrame(attempt);
  };
  let frame = requestAnimationFrame(attempt);
  return () => cancelAnimationFrame(frame);
}

/** A sheet that was opened from a dialog keeps the Tab key to itself. */
function isInModalAbove(target: EventTarget | null, container: object | null): boolean {
  const modal = target instanceof Element && target.closest('[aria-modal=true]');
  return !!modal && container instanceof Node && !modal.contains(container);
}

/** Moves the focus into a modal, keeps it there and gives it back. */
export function useWebModalFocus({
  visible,
  containerRef,
  initialFocusRef,
  returnFocusRef,
  suspended = false,
}: WebModalFocusOptions): void {
  useEffect(() => {
    if (!hasKeyboard || !visible) return;
    const stopTaking = takeFocus({ visible, containerRef, initialFocusRef });
    return () => {
      stopTaking();
      requestAnimationFrame(() => restoreWebModalFocus(returnFocusRef?.current));
    };
  }, [visible, containerRef, initialFocusRef, returnFocusRef]);

  useEffect(() => {
    if (!hasKeyboard || !visible || suspended) return;
    const trap = (event: KeyboardEvent) => {
      const container = containerRef.current;
      if (!isInModalAbove(event.target, container)) trapWebModalTabKey(event, container);
    };
    document.addEventListener('keydown', trap);
    return () => document.removeEventListener('keydown', trap);
  }, [visible, suspended, containerRef]);
}
