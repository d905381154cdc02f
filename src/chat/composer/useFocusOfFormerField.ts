import { type RefObject, useLayoutEffect, useRef } from 'react';
import type { TextInput } from 'react-native';
import { runtimePlatform } from '@/platform/os';
import type { ChatPlace } from '@/storage/documents/chatPlace';

/** Where a cursor stood in a text. */
interface Cursor {
  text: string;
  toTextEnd: number;
}

/** Where somebody was writing in the field that goes in this very change of the page. */
let former: { place: ChatPlace; cursor: Cursor | null } | null = null;

const isSamePlace = (a: ChatPlace, b: ChatPlace | undefined): boolean =>
  a.roomId === b?.roomId && a.agentIdentityId === b.agentIdentityId;

/** Only a browser tells where the cursor is. */
const elementOf = (field: TextInput | null) =>
  runtimePlatform === 'web' ? (field as unknown as HTMLTextAreaElement | null) : null;

/**
 * An agent of a room that begins anew gets another chat, with another composer. Whoever is writing to
 * that agent goes on there: the next key would otherwise go to the page.
 */
export function useFocusOfFormerField(
  text: string,
  findPlace: () => ChatPlace | undefined,
  input: RefObject<TextInput | null>,
): void {
  /** Waits for its text, which moves here a moment after the focus. */
  const cursor = useRef<Cursor | null>(null);

  useLayoutEffect(() => {
    const field = input.current;
    if (field && former && isSamePlace(former.place, findPlace())) {
      cursor.current = former.cursor;
      field.focus();
    }
    return () => {
      const place = findPlace();
      if (!place || !field?.isFocused()) return;
      const element = elementOf(field);
      former = {
        place,
        cursor: element && {
          text: element.value,
          toTextEnd: element.value.length - element.selectionEnd,
        },
      };
      queueMicrotask(() => {
        former = null;
      });
    };
  }, [findPlace, input]);

  // In the same change of the page as the text: a key that came in between would go to the text's end.
  useLayoutEffect(() => {
    if (!cursor.current || !text.endsWith(cursor.current.text)) return;
    const at = text.length - cursor.current.toTextEnd;
    cursor.current = null;
    elementOf(input.current)?.setSelectionRange(at, at);
  }, [text, input]);
}
