import { type RefObject, useLayoutEffect } from 'react';
import type { TextInput } from 'react-native';
import { runtimePlatform } from '@/platform/os';
import type { ChatPlace } from '@/storage/documents/chatPlace';

/** Where somebody was writing in the field that goes in this very change of the page. */
let former: { place: ChatPlace; toTextEnd: number } | null = null;

const isSamePlace = (a: ChatPlace, b: ChatPlace | undefined): boolean =>
  a.roomId === b?.roomId && a.agentIdentityId === b.agentIdentityId;

/**
 * An agent of a room that begins anew gets another chat, with another composer. Whoever is writing to
 * that agent goes on there: the next key would otherwise go to the page.
 */
export function useFocusOfFormerField(
  findPlace: () => ChatPlace | undefined,
  input: RefObject<TextInput | null>,
): void {
  useLayoutEffect(() => {
    const field = input.current;
    const element = runtimePlatform === 'web' ? (field as unknown as HTMLTextAreaElement) : null;
    if (field && former && isSamePlace(former.place, findPlace())) {
      const { toTextEnd } = former;
      field.focus();
      // The text has moved here by then.
      requestAnimationFrame(() => {
        const at = (element?.value.length ?? 0) - toTextEnd;
        if (at >= 0) element?.setSelectionRange(at, at);
      });
    }
    return () => {
      const place = findPlace();
      if (!place || !field?.isFocused()) return;
      former = { place, toTextEnd: element ? element.value.length - element.selectionEnd : 0 };
      queueMicrotask(() => {
        former = null;
      });
    };
  }, [findPlace, input]);
}
