import { type RefObject, useLayoutEffect, useRef } from 'react';
import type { TextInput } from 'react-native';
import { runtimePlatform } from '@/platform/os';
import type { ChatPlace } from '@/storage/documents/chatPlace';

/** The position of a cursor in a text. */
interface Cursor {
  text: string;
  /** Counted from the end, because the new field may have more text in front of `text`. */
  toTextEnd: number;
}

/** The place of the field that had the focus and was removed in the current update of the page. */
let removed: { place: ChatPlace; cursor: Cursor | null } | null = null;

const isSamePlace = (a: ChatPlace, b: ChatPlace | undefined): boolean =>
  a.roomId === b?.roomId && a.agentIdentityId === b.agentIdentityId;

/** The field's element. Only in a browser can the app read and set the cursor. */
const elementOf = (field: TextInput | null) =>
  runtimePlatform === 'web' ? (field as unknown as HTMLTextAreaElement | null) : null;

/**
 * When a room's agent is restarted, it gets a new chat with a new composer. If the old composer had the
 * focus, the new one gets it. Otherwise the next key press of the person would be lost.
 */
export function useInheritedFocus(
  text: string,
  findPlace: () => ChatPlace | undefined,
  input: RefObject<TextInput | null>,
): void {
  /** The cursor to restore as soon as the old text is in the new field. */
  const cursor = useRef<Cursor | null>(null);

  useLayoutEffect(() => {
    const field = input.current;
    if (field && removed && isSamePlace(removed.place, findPlace())) {
      cursor.current = removed.cursor;
      field.focus();
    }
    return () => {
      const place = findPlace();
      if (!place || !field?.isFocused()) return;
      const element = elementOf(field);
      removed = {
        place,
        cursor: element && {
          text: element.value,
          toTextEnd: element.value.length - element.selectionEnd,
        },
      };
      queueMicrotask(() => {
        removed = null;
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
