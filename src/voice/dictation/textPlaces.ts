import { changeBetween, moveEnd, movePlace, type TextChange } from '@/model/text/textChange';
import { needsLineBreak } from './transcriptRules';

/** The text from `start` to `end`. */
export interface TextPlace {
  start: number;
  end: number;
}

interface Field {
  currentDraft(): string;
  write(text: string): void;
}

export type TextPlaces = ReturnType<typeof createTextPlaces>;

/**
 * The places in a composer's text that belong to dictations, and the ends of messages that were sent but still wait
 * for words. A place moves when the text around it changes. What a person types at the end of a place is behind it.
 */
export function createTextPlaces(field: Field) {
  let text = field.currentDraft();
  /** In the order of the text, since each new place is at its end. */
  let places: TextPlace[] = [];
  /**
   * Whether a message is being removed from the beginning of the text. If the same letters follow there, a comparison
   * of the texts can't tell which of them were removed.
   */
  let isFrontLeaving = false;

  function move(moved: readonly TextPlace[], change: TextChange): void {
    for (const place of moved) {
      const { start, end } = place;
      // Text that is typed at an empty place stands behind it, as at any other end of a place.
      place.start = start < end ? movePlace(start, change) : moveEnd(start, change);
      place.end = Math.max(place.start, moveEnd(end, change));
    }
  }

  const behind = (place: TextPlace) => places.slice(places.indexOf(place) + 1);

  /** Takes over a change of the text that was not made here. Returns whether there was one. */
  function follow(): boolean {
    const next = field.currentDraft();
    if (next === text) return false;
    move(places, changeBetween(text, next, isFrontLeaving ? 0 : next.length));
    text = next;
    return true;
  }

  /** Replaces the text at the place. `isApart`: line breaks separate the new text from the text around it. */
  function put(place: TextPlace, words: string, { isApart = false } = {}): void {
    const [before, after] = [text.slice(0, place.start), text.slice(place.end)];
    const above = isApart && needsLineBreak(before, words) ? '\n' : '';
    const below = isApart && needsLineBreak(words, after) ? '\n' : '';
    const grown = above.length + words.length - (place.end - place.start);
    for (const later of behind(place)) {
      later.start += grown;
      later.end += grown;
    }
    place.start += above.length;
    place.end = place.start + words.length;
    move(behind(place), { start: place.end, end: place.end, inserted: below });
    text = before + above + words + below + after;
    field.write(text);
  }

  return {
    follow,
    put,

    /** A new place at the end of the text. It contains the text if that is only white space. */
    atEnd(): TextPlace {
      follow();
      const place = { start: text.trim() ? text.length : 0, end: text.length };
      places.push(place);
      return place;
    },
    forget(place: TextPlace): void {
      places = places.filter((other) => other !== place);
    },

    text(): string {
      follow();
      return text;
    },
    textAt(place: TextPlace): string {
      follow();
      return text.slice(place.start, place.end);
    },

    /** Puts a line break at the end of the place if text follows there. Returns whether it did. */
    endLine(place: TextPlace): boolean {
      follow();
      const isNeeded = needsLineBreak(text.slice(0, place.end), text.slice(place.end));
      place.start = place.end;
      if (isNeeded) put(place, '\n');
      return isNeeded;
    },

    /** Calls `take`, which may remove a part of the text at its beginning. */
    takeFront(take: () => void): void {
      isFrontLeaving = true;
      take();
      isFrontLeaving = false;
    },
  };
}
