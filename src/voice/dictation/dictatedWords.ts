import type { TextPlace, TextPlaces } from './textPlaces';
import { wordsBehind } from './transcriptRules';

export type DictatedWords = ReturnType<typeof createDictatedWords>;

/** The words of one dictation in the composer's text. */
export function createDictatedWords(places: TextPlaces) {
  let place: TextPlace | undefined;
  /** The composer's text when `place` was set. */
  let baseDraft = '';
  /** The transcript that was shown last. */
  let shown = '';
  /** The text that was put at `place` then. If another text stands there, the person has changed it. */
  let written = '';
  /** The transcript whose words the person has changed. Their version stands in front of `place`. */
  let changed = '';

  /** Sets the place: the end of the present text. What is typed from then on stands behind the words. */
  function begin(): TextPlace {
    if (!place) {
      baseDraft = places.text();
      place = places.atEnd();
    }
    return place;
  }

  return {
    begin,
    baseDraft: () => baseDraft,

    /** Shows a newer transcript in place of the last one. Returns false if it is the same. */
    show(transcript: string): boolean {
      if (transcript === shown) return false;
      const at = begin();
      const standing = places.textAt(at);
      // Somebody who has deleted all words wants no more of them.
      if (written && !standing) return false;
      if (shown && standing !== written) {
        // The person's version stays, and only later words are added behind it.
        at.start = at.end;
        changed = shown;
      }
      written = changed ? wordsBehind(changed, transcript) : transcript.trim();
      places.put(at, written, { isApart: !shown });
      shown = transcript;
      return true;
    },

    /** Replaces the composer's whole text. */
    replaceAll(draft: string): void {
      const all = Object.assign(begin(), { start: 0, end: places.text().length });
      places.put(all, draft);
    },

    /** To be called when the dictation is over. The words stay. */
    end(): void {
      if (place) places.forget(place);
    },
  };
}
