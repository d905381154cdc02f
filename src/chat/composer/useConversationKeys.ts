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

/** What a button gets that is pressed again by key. */
export const keepsFocus = { dataSet: { keepsFocus: 'true' } };

/** A frame stands for the buttons in its page. */
const BUTTONS = 'button, [role=button], iframe';
/** Those keep the keys: also the rows of a list, and a button with a menu in the midst of the page. */
const OTHERS = '[data-keeps-focus], [data-row-of], [aria-expanded]:not([aria-haspopup])';

const closest = (target: EventTarget | null, selector: string) =>
  target instanceof Element ? target.closest<HTMLElement>(selector) : null;

/**
 * Where the keys go in a conversation that is read and written with mouse and keyboard. A press on a
 * button leaves the cursor in the composer; what was pressed by key keeps the focus. A press on a text
 * moves no focus, so that the text can be marked and the arrows scroll it: there, the first letter that
 * is typed does. A page without a `conversationView` is a conversation as a whole.
 */
export function useConversationKeys(field: RefObject<TextInput | null>, voice?: VoiceDraft): void {
  useEffect(() => {
    const input = field.current as unknown as HTMLElement | null;
    if (!input) return;
    const view = input.closest<HTMLElement>(VIEW) ?? document.body;
    /** The cursor would end the dictation. */
    const isBusy = () => voice?.getState().phase === 'listening' || isModalOpen();

    function press(event: MouseEvent): void {
      if (event.defaultPrevented || event.button !== 0 || isBusy()) return;
      const button = closest(event.target, BUTTONS);
      if (!button || !view.contains(button) || closest(button, OTHERS)) return;
      returnToInput(field);
      // Otherwise the button would take the focus now.
      if (document.activeElement === input) event.preventDefault();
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
      if (view.querySelector('button[aria-expanded=true]')) return;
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
