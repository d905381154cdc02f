import { type RefObject, useEffect } from 'react';
import type { TextInput } from 'react-native';
import { isTyped } from '@/model/screen/keyboardShortcut';
import { isFocusFree, isModalOpen } from '@/platform/modal/focusLayers';
import { isEditable } from '@/ui/input/keyboard';
import { DOUBLE_TAP_MS } from '@/ui/time/useSettled';
import type { VoiceDraft } from '@/voice/dictation/voiceDraftState';
import { closest, conversationAround, conversationUse, isAlone } from './pageConversations';
import { returnToInput } from './returnToInput';

/** Props of a button that keeps the focus after a press, since the next key is meant for the button. */
export const keepsFocus = { dataSet: { keepsFocus: 'true' } };
/** List rows keep the focus too, so that the arrow keys go on to the next row (`ui/desktop/rowList`). */
const KEEPS_FOCUS = '[data-keeps-focus], [data-row-of]';

/** Props of a menu inside the conversation. While the menu is open, typed letters don't go to the composer. */
export const inlineMenu = { dataSet: { inlineMenu: 'true' } };
const INLINE_MENU = '[data-inline-menu]';

/** An iframe counts as a button, because this page can't see which part of the iframe is pressed. */
const BUTTONS = 'button, [role=button], iframe';

/**
 * Decides which element gets the keys in a conversation with mouse and keyboard:
 * - A mouse press on a button moves the focus to the composer. A button that is pressed with a key keeps
 *   the focus. If the button disappears, as "Allow" does, the composer gets the focus.
 * - A press on a text does not move the focus to the composer, so that the text can be selected and the
 *   arrow keys scroll it. The focus moves when the person types the first letter. An input method, as for
 *   Chinese, does not get this letter, because it only works while a field has the focus.
 */
export function useConversationKeys(field: RefObject<TextInput | null>, voice?: VoiceDraft): void {
  useEffect(() => {
    const input = field.current as unknown as HTMLTextAreaElement | null;
    if (!input) return;
    const view = conversationAround(input);
    /** Whether the focus must not move: this would end a dictation, or take the focus from a dialog. */
    const isBusy = () => voice?.getState().phase === 'listening' || isModalOpen();

    function press(event: MouseEvent): void {
      // `detail` is 0 if a screen reader has pressed the button. The focus then stays on the button, from
      // where the person reads on.
      const isByMouse = event.button === 0 && event.detail > 0;
      if (event.defaultPrevented || !isByMouse || isBusy()) return;
      const button = closest(event.target, BUTTONS);
      if (!button || !view.contains(button) || closest(button, KEEPS_FOCUS)) return;
      // Moving the focus into the composer would remove a selection of text.
      const hasSelection = document.getSelection()?.isCollapsed === false;
      if (!hasSelection) returnToInput(field);
      // Keeps the browser from moving the focus to the button after this function.
      if (hasSelection || document.activeElement === input) event.preventDefault();
    }

    /**
     * A button that is pressed with a key, or by a screen reader, loses the focus if it is disabled or disappears.
     * After its request it gets the focus back. If it can't be focused then, the composer gets the focus. This
     * happens `DOUBLE_TAP_MS` after the press at the earliest: if somebody presses Enter twice, the composer must
     * not take the second one as the order to send an unfinished message.
     */
    function pressByKey({ detail, target }: MouseEvent): void {
      const button = target as HTMLElement;
      if (detail > 0 || button !== document.activeElement || !view.contains(button)) return;
      const timer = setInterval(() => {
        const isLost = !signal.aborted && isFocusFree() && isMeant();
        if (isLost && button.isConnected && button.matches('[aria-busy=true]')) return;
        clearInterval(timer);
        if (!isLost) return;
        button.focus();
        if (isFocusFree() && !isBusy()) returnToInput(field);
      }, DOUBLE_TAP_MS);
    }

    /** Whether typed letters are meant for this conversation. Keys on a control elsewhere are for the control. */
    const isMeant = () =>
      (isFocusFree() || view.contains(document.activeElement)) &&
      conversationUse.getsLetters(view, isAlone(view));

    /** Runs after all other handlers of the key, and before the browser writes the letter. */
    function type(event: KeyboardEvent): void {
      if (event.defaultPrevented || !isTyped(event) || isEditable(event.target) || isBusy()) return;
      if (view.querySelector(INLINE_MENU)) return;
      if (!isMeant() || !input) return;
      // Text that was selected in the composer earlier, for example to copy it, must not be replaced by the letter.
      input.selectionStart = input.selectionEnd;
      input.focus();
    }

    /**
     * Returns the cursor to the text when the microphone closes, so that the person can type on, and Enter sends
     * the words. With the focus on the microphone's button, Enter would begin another dictation.
     */
    function takeOver(): void {
      if (isMeant()) returnToInput(field);
    }

    const ending = new AbortController();
    const { signal } = ending;
    document.addEventListener('mousedown', press, { signal });
    // Listens in the capture phase, because the press may remove the button.
    document.addEventListener('click', pressByKey, { signal, capture: true });
    document.addEventListener('keydown', type, { signal });
    const leaveVoice = voice && onceListened(voice, takeOver);
    return () => {
      ending.abort();
      leaveVoice?.();
    };
  }, [field, voice]);
}

/** Calls back each time that a dictation has closed the microphone. */
function onceListened(voice: VoiceDraft, callBack: () => void): () => void {
  let wasListening = false;
  return voice.subscribe(() => {
    const isListening = voice.getState().phase === 'listening';
    const hasEnded = wasListening && !isListening;
    wasListening = isListening;
    if (hasEnded) callBack();
  });
}
