import { type RefObject, useLayoutEffect, useRef } from 'react';
import type { TextInput } from 'react-native';
import { runtimePlatform } from '@/platform/os';
import type { ChatPlace } from '@/storage/documents/chatPlace';

/** Where a cursor stood in a text. */
interface Cursor {
  text: string;
  toTextEnd: number;
}

/** The focused field that is removed in the current update of the page. */
let former: { place: ChatPlace; cursor: Cursor | null } | null = null;

const isSamePlace = (a: ChatPlace, b: ChatPlace | undefined): boolean =>
  a.roomId === b?.roomId && a.agentIdentityId === b.agentIdentityId;

/** Only a browser tells where the cursor is. */
const elementOf = (field: TextInput | null) =>
  runtimePlatform === 'web' ? (field as unknown as HTMLTextAreaElement | null) : null;

/**
 * When a room's agent is restarted, it gets another chat with another composer. If the person was
 * writing to the agent, the new composer takes over the focus. Otherwise the next key would go to the
 * page.
 */
export function useFocusOfFormerField(
  text: string,
  findPlace: () => ChatPlace | undefined,
  input: RefObject<TextInput | null>,
): void {
  /** The cursor to restore when its text is here, a moment after the focus. */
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

  // The cursor is placed in the same update of the page as the text. A key in between would otherwise
  // be written at the end of the text.
  useLayoutEffect(() => {
    if (!cursor.current || !text.endsWith(cursor.current.text)) return;
    const at = text.length - cursor.current.toTextEnd;
    cursor.current = null;
    elementOf(input.current)?.setSelectionRange(at, at);
  }, [text, input]);
}
