import { changeBetween } from '@/model/text/textChange';
import { mergeVoiceTranscriptIntoDraft, needsLineBreak, wordsBehind } from './transcriptRules';
import type { VoiceDraftTarget } from './voiceDraftState';

/** Where the words of a dictation stand, from `start` to `end`. A place without words is the end of a sent message. */
export interface Place {
  start: number;
  end: number;
  /** The composer's whole text when the place was added. The place was then at its end. */
  baseDraft: string;
  /** Whether somebody else has changed the text up to `end`. White space at the end doesn't count. */
  isTouched: boolean;
  /** The transcript that was shown last, and what was written for it. */
  transcript: string;
  written: string;
  /** Set if the person has changed the words: their version, and the transcript that it stands for. */
  corrected?: { version: string; transcript: string };
}

export type DictatedText = ReturnType<typeof createDictatedText>;

/**
 * The composer's text, into which dictations write. Their last words come late, when the person may already be typing.
 * So each dictation has a place, which moves with the text around it. The places are in the order of the text.
 */
export function createDictatedText(field: Pick<VoiceDraftTarget, 'currentDraft' | 'write'>) {
  let text = field.currentDraft();
  let places: Place[] = [];

  const placesBehind = (place: Place) => places.slice(places.indexOf(place) + 1);

  /** Moves the places if somebody else has changed the text. Returns whether somebody has. */
  function follow(): boolean {
    const next = field.currentDraft();
    if (next === text) return false;
    const grown = next.length - text.length;
    const { start, end, inserted } = changeBetween(text, next);
    for (const place of places) {
      // What is typed at the end of a place, or replaces white space there, stands behind the place.
      if (!text.slice(start, place.end).trim()) {
        place.end = Math.min(place.end, start);
        place.start = Math.min(place.start, place.end);
        continue;
      }
      place.isTouched = true;
      if (next.endsWith(text.slice(place.start))) {
        place.start += grown;
        place.end += grown;
      } else {
        // The words themselves were changed. What was typed in place of some of them belongs to the place.
        const isReplaced = start <= place.start && end >= place.end;
        place.start = Math.min(place.start, start);
        place.end = isReplaced ? start : Math.max(place.end + grown, start + inserted.length);
      }
    }
    text = next;
    return true;
  }

  /** Replaces the text at the place. */
  function put(place: Place, words: string): void {
    const grown = words.length - (place.end - place.start);
    text = text.slice(0, place.start) + words + text.slice(place.end);
    place.end += grown;
    for (const later of placesBehind(place)) {
      later.start += grown;
      later.end += grown;
    }
    field.write(text);
  }

  /** Puts the first words of a dictation on a line of their own. */
  function putLine(place: Place, words: string): void {
    // The words replace a draft that has only white space.
    if (!text.slice(0, place.start).trim()) place.start = 0;
    const above = needsLineBreak(text.slice(0, place.start), words) ? '\n' : '';
    const below = needsLineBreak(words, text.slice(place.end)) ? '\n' : '';
    put(place, above + words + below);
    place.start += above.length;
    place.end -= below.length;
  }

  /** Lets the person's version of the words stand. It goes on until the next place, or the end of the text. */
  function keepVersion(place: Place): void {
    const [next] = placesBehind(place);
    place.end = next ? text.slice(0, next.start).trimEnd().length : text.length;
    const version = text.slice(place.start, place.end);
    place.corrected = { version, transcript: place.transcript };
  }

  return {
    /** To be called after each change of the text. */
    follow,

    addPlace(): Place {
      // The stored draft may have been loaded since this object was created.
      follow();
      const [start, end] = [text.length, text.length];
      const place = { start, end, baseDraft: text, isTouched: false, transcript: '', written: '' };
      places.push(place);
      return place;
    },
    removePlace(place: Place): void {
      places = places.filter((other) => other !== place);
    },

    /** Shows a newer transcript in place of the last one. */
    show(place: Place, transcript: string): void {
      const standing = text.slice(place.start, place.end);
      // Somebody who has deleted all words wants no more of them.
      const isDeleted = place.written && !standing.trim();
      if (isDeleted) return;
      if (standing !== place.written) {
        if (!wordsBehind(place.transcript, transcript)) return;
        keepVersion(place);
      }
      const { corrected } = place;
      const written = corrected
        ? corrected.version + wordsBehind(corrected.transcript, transcript)
        : transcript.trim();
      if (place.transcript) put(place, written);
      else putLine(place, written);
      Object.assign(place, { transcript, written });
    },

    /** Whether nobody but this dictation has changed the text since its place was added. */
    isUntouched: ({ isTouched, baseDraft, transcript }: Place): boolean =>
      !isTouched && field.currentDraft() === mergeVoiceTranscriptIntoDraft(baseDraft, transcript),

    /** Replaces the whole text. */
    replaceAll(place: Place, draft: string): void {
      Object.assign(place, { start: 0, end: text.length });
      put(place, draft);
    },

    /** Puts a line break between the text up to the place and the text behind it. */
    endLine(place: Place): void {
      if (needsLineBreak(text.slice(0, place.end), text.slice(place.end))) put(place, '\n');
    },
  };
}
