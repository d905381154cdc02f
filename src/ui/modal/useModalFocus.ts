import { useNavigation } from 'expo-router';
import { type RefObject, useEffect, useLayoutEffect } from 'react';
import { isForInputMethod } from '@/model/screen/keyboardShortcut';
import { hasPage } from '@/platform/browserPage';
import { giveFocusBackTo, isModalOpen } from '@/platform/modal/focusLayers';
import { focusWebModal } from '@/platform/modal/webModalFocus';
import { hasKeyboard, isEditable } from '@/ui/input/keyboard';
import { useLatest } from '@/ui/useLatest';

interface EscapeBinding {
  handler: () => void;
  includeEditable: boolean;
  isInFront(): boolean;
}

/**
 * The newest binding of the page in front handles the Escape key. While a modal is open, no binding is used,
 * because the modal handles Escape itself.
 */
const escapeBindings: EscapeBinding[] = [];

function answerEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.defaultPrevented || isForInputMethod(event)) return;
  if (isModalOpen()) return;
  const binding = escapeBindings.findLast(({ isInFront }) => isInFront());
  if (!binding || (!binding.includeEditable && isEditable(event.target))) return;
  event.preventDefault();
  binding.handler();
}

/**
 * Handles Escape in a text field. Listens in the capture phase, because text fields stop the propagation of
 * their key presses. If the field shows a list of suggestions, the field gets Escape first, to close the
 * list.
 */
function answerEscapeInField(event: KeyboardEvent): void {
  const { target } = event;
  const hasList = target instanceof Element && target.matches('[aria-expanded=true]');
  if (isEditable(target) && !hasList) answerEscape(event);
}

/**
 * Calls the handler for Escape while `active`, in parts of the page that are not modals. With
 * `includeEditable`, Escape also works inside a text field. A page that was left stays mounted, but gets no keys.
 */
export function useEscapeKey(
  active: boolean,
  handler: () => void,
  { includeEditable = false }: { includeEditable?: boolean } = {},
): void {
  const latest = useLatest(handler);
  const { isFocused: isInFront } = useNavigation();

  useEffect(() => {
    if (!hasPage || !active) return;
    const binding = { handler: () => latest()(), includeEditable, isInFront };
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
  }, [active, includeEditable, isInFront, latest]);
}

export interface WebModalFocusOptions {
  visible: boolean;
  containerRef: RefObject<object | null>;
  initialFocusRef?: RefObject<object | null>;
  returnFocusRef?: RefObject<object | null>;
}

/**
 * Moves the focus into a modal when it opens, and back when it closes. The modal itself keeps the focus and
 * the Tab key inside.
 */
export function useWebModalFocus({
  visible,
  containerRef,
  initialFocusRef,
  returnFocusRef,
}: WebModalFocusOptions): void {
  useLayoutEffect(() => {
    if (!hasKeyboard || !visible) return;
    focusWebModal(containerRef.current, initialFocusRef?.current);
    return () => giveFocusBackTo(returnFocusRef?.current);
  }, [visible, containerRef, initialFocusRef, returnFocusRef]);
}
