import { appendVoiceTranscript } from './transcriptRules';

/** Whether a blank belongs between the texts. Chinese has none, but Latin words and numbers need one. */
const needsBlank = (earlier: string, text: string) =>
  /[\w\u00C0-\u024F.,;:!?)%'"]$/.test(earlier) && /^[\w\u00C0-\u024F]/.test(text);

/** Joins two texts. If the new text already begins with the earlier one, the result is only the new text. */
function continued(earlier: string, text: string): string {
  const words = text.trim();
  const added = words.slice(earlier.length);
  // "Is" begins with "I", but is another word, which `needsBlank` detects.
  if (words.startsWith(earlier) && !needsBlank(earlier, added)) return words;
  return needsBlank(earlier, words) ? `${earlier} ${words}` : appendVoiceTranscript(earlier, words);
}

/**
 * The words of one dictation, which may need several connections. Each text of the service has all words
 * of its own connection, and none of earlier ones. Each method returns the whole text to show.
 */
export function createLiveTranscript() {
  /** The words of earlier connections. */
  let earlier = '';
  /** The last final text of the current connection. */
  let committed = '';
  /** The partial text since then. */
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

    /**
     * The connection has ended, and the next one gets the same sound. The words of the next connection will
     * replace these.
     */
    endBeforeRepeat(): string {
      interim = continued(committed, interim);
      committed = '';
      return continued(earlier, interim);
    },

    /** The connection has ended. `transcript` is its final text for all of its sound, if there is one. */
    end(transcript = ''): string {
      earlier = continued(earlier, transcript.trim() || continued(committed, interim));
      committed = interim = '';
      return earlier;
    },
  };
}
