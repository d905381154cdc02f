import { appendVoiceTranscript } from './transcriptRules';

/** Whether a blank belongs between the texts. Chinese has none, but Latin words and numbers need one. */
const needsBlank = (earlier: string, text: string) =>
  /[\w\u00C0-\u024F.,;:!?)%'"]$/.test(earlier) && /^[\w\u00C0-\u024F]/.test(text);

/** Joins two texts. A text that already begins with the earlier one replaces it. */
function continued(earlier: string, text: string): string {
  const words = text.trim();
  const added = words.slice(earlier.length);
  if (words.startsWith(earlier) && !needsBlank(earlier, added)) return words;
  return needsBlank(earlier, words) ? `${earlier} ${words}` : appendVoiceTranscript(earlier, words);
}

/**
 * The words of one dictation. Each text of the service has all that its connection has heard, and
 * nothing of the connections before. Each method returns the whole text to show.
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

    /** The connection has ended. The next one hears the same sound, so its words replace these. */
    endBeforeRepeat(): string {
      interim = continued(committed, interim);
      committed = '';
      return continued(earlier, interim);
    },

    /** The connection has ended. `transcript` is its last word on what it has heard, if there is one. */
    end(transcript = ''): string {
      earlier = continued(earlier, transcript.trim() || continued(committed, interim));
      committed = interim = '';
      return earlier;
    },
  };
}
