import { type RefObject, useEffect } from 'react';
import type { TextInput } from 'react-native';
import { isFocusFree } from '@/platform/modal/focusLayers';
import { conversationAround, conversationUse, isAlone } from './pageConversations';

/**
 * Notes that a conversation begins to open, because this may take long. `count` grows each time that the
 * person opens the conversation. It is null while another conversation is chosen. Returns `count`, which the
 * composer passes to `useFocusOnOpening`.
 */
export function useOpening(count: number | null): number | null {
  useEffect(() => {
    if (count !== null) conversationUse.open();
  }, [count]);
  return count;
}

/**
 * Puts the cursor into the composer when a conversation opens, unless the person has turned to something else
 * since `useOpening`. Nothing happens while the person only browses through the conversations (`isPassing`).
 */
export function useFocusOnOpening(
  field: RefObject<TextInput | null>,
  opening: number | null,
  isPassing?: () => boolean,
): void {
  useEffect(() => {
    if (opening === null) return;
    function finish(): void {
      end();
      const input = field.current as unknown as HTMLElement | null;
      if (!input) return;
      const view = conversationAround(input);
      const getsCursor = conversationUse.finishOpening(view, isAlone(view), isFocusFree());
      if (getsCursor && !isPassing?.() && !document.querySelector('[aria-modal=true]'))
        input.focus();
    }
    function end(): void {
      clearTimeout(timer);
      document.removeEventListener('keydown', finish, true);
    }
    // The key that has opened the conversation must not write into it. The next key may come before the timer runs.
    const timer = setTimeout(finish);
    document.addEventListener('keydown', finish, true);
    return end;
  }, [field, opening, isPassing]);
}
