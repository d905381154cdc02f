import { type RefObject, useEffect } from 'react';
import type { TextInput } from 'react-native';
import { isTyped } from '@/model/screen/keyboardShortcut';
import { isFocusFree, isModalOpen } from '@/platform/modal/focusLayers';
import { isEditable } from '@/ui/input/keyboard';
import { isDictating } from '@/voice/dictation/transcriptRules';
import type { VoiceDraft } from '@/voice/dictation/voiceDraftState';
import { returnToInput } from './returnToInput';

/** What the view of a conversation gets: its messages, its composer, and the files beside them. */
export const conversationView = { dataSet: { conversation: 'view' } };
const VIEW = '[data-conversation]';

/** What a button gets that keeps the focus after a press, since the next key is meant for it. */
export const keepsFocus = { dataSet: { keepsFocus: 'true' } };
/** The rows of a list do so too: the arrows lead on from them (`ui/desktop/rowList`). */
const KEEPS_FOCUS = '[data-keeps-focus], [data-row-of]';

/** What a menu gets that opens inside the conversation. While it is there, letters write nothing. */
export const inlineMenu = { dataSet: { inlineMenu: 'true' } };
const INLINE_MENU = '[data-inline-menu]';

/** A frame stands for the buttons in its page. */
const BUTTONS = 'button, [role=button], iframe';

const closest = (target: EventTarget | null, selector: string) =>
  target instanceof Element ? target.closest<HTMLElement>(selector) : null;

/**
 * Where the keys go in a conversation that is read and written with mouse and keyboard. A press on a
 * button leaves the cursor in the composer; what was pressed by key keeps the focus. A press on a text
 * moves no focus, so that the text can be marked and the arrows scroll it: there, the first letter that
 * is typed does. That letter stays Latin and an input method gets the ones after it, since browsers ask
 * it only while a field has the focus. A page without a `conversationView` is a conversation as a whole.
 */
export function useConversationKeys(field: RefObject<TextInput | null>, voice?: VoiceDraft): void {
  useEffect(() => {
    const input = field.current as unknown as HTMLElement | null;
    if (!input) return;
    const view = input.closest<HTMLElement>(VIEW) ?? document.body;
    /** The cursor would end the dictation. */
    const isBusy = () => voice?.getState().phase === 'listening' || isModalOpen();

    function press(event: MouseEvent): void {
      // A screen reader's press counts no clicks, and its user reads on from the button.
      const isByMouse = event.button === 0 && event.detail > 0;
      if (event.defaultPrevented || !isByMouse || isBusy()) return;
      const button = closest(event.target, BUTTONS);
      if (!button || !view.contains(button) || closest(button, KEEPS_FOCUS)) return;
      // The cursor would take the place of a marked text.
      const isTextMarked = document.getSelection()?.isCollapsed === false;
      if (!isTextMarked) returnToInput(field);
      // Otherwise the button would take the focus now.
      if (isTextMarked || document.activeElement === input) event.preventDefault();
    }

    /** With two conversations side by side, the one that was used last. */
    let isInUse = true;
    const noteUse = ({ target }: Event) => {
      const used = closest(target, VIEW);
      if (used) isInUse = used === view;
    };

    /** Whoever answers the key has done so by now, and the browser has yet to write the letter. */
    function type(event: KeyboardEvent): void {
      const { target } = event;
      if (event.defaultPrevented || !isTyped(event) || isEditable(target) || isBusy()) return;
      if (view.querySelector(INLINE_MENU)) return;
      const isHere = target instanceof Node && target !== document.body && view.contains(target);
      if (isHere || (isInUse && isFocusFree())) input?.focus();
    }

    /** The next Enter is to send the words, and not to open the microphone again. */
    function takeOver(): void {
      if (isFocusFree() || view.contains(document.activeElement)) returnToInput(field);
    }

    const ending = new AbortController();
    const { signal } = ending;
    document.addEventListener('mousedown', press, { signal });
    document.addEventListener('pointerdown', noteUse, { signal, capture: true });
    document.addEventListener('focusin', noteUse, { signal });
    document.addEventListener('keydown', type, { signal });
    const leaveVoice = voice && onDictated(voice, takeOver);
    return () => {
      ending.abort();
      leaveVoice?.();
    };
  }, [field, voice]);
}

/** Calls back when a dictation has ended with words. */
function onDictated(voice: VoiceDraft, callBack: () => void): () => void {
  let wasDictating = false;
  return voice.subscribe(() => {
    const { phase, transcript } = voice.getState();
    const hasEnded = wasDictating && phase === 'idle' && transcript !== '';
    wasDictating = isDictating(phase);
    if (hasEnded) callBack();
  });
}
