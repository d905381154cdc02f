import { appendVoiceTranscript } from './transcriptRules';

/** Chinese has no blanks; Latin words and numbers run together without one. */
const needsBlank = (earlier: string, text: string) =>
  /[\w\u00C0-\u024F.,;:!?)%'"]$/.test(earlier) && /^[\w\u00C0-\u024F]/.test(text);

/** A text that already begins with the earlier one has taken it up; any other goes on from it. */
function continued(earlier: string, text: string): string {
  const words = text.trim();
  const added = words.slice(earlier.length);
  if (words.startsWith(earlier) && !needsBlank(earlier, added)) return words;
  return needsBlank(earlier, words) ? `${earlier} ${words}` : appendVoiceTranscript(earlier, words);
}

/**
 * The words of one dictation. Each text of the service is the whole of what its connection has
 * heard, and a connection knows nothing of those before it. Each method gives the text to show.
 */
export function createLiveTranscript() {
  /** What the ended connections have heard. */
  let earlier = '';
  let committed = '';
  let interim = '';

  return {
    partial(text: string): string {
      interim = text;
      return continued(earlier, text.trim() || committed);
    },

    final(text: string): string {
      if (text.trim()) {
        committed = text.trim();
        interim = '';
      }
      return continued(earlier, interim.trim() || committed);
    },

    /** The connection has ended. The next hears the same sound, and its words take the place of these. */
    endBeforeRepeat(): string {
      interim = continued(committed, interim);
      committed = '';
      return continued(earlier, interim);
    },

    /** The connection has ended, with its last word on what it heard or without. */
    end(transcript = ''): string {
      earlier = continued(earlier, transcript.trim() || continued(committed, interim));
      committed = interim = '';
      return earlier;
    },
  };
}
