import { appendVoiceTranscript } from './transcriptRules';

/** A text that already begins with the earlier one has taken it up; any other goes on from it. */
const continued = (earlier: string, text: string) =>
  text.trim().startsWith(earlier) ? text.trim() : appendVoiceTranscript(earlier, text);

/**
 * The words of one dictation. Each text of the service is the whole of what its connection has
 * heard, and a connection knows nothing of those before it. Every method gives the text to show.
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

    /** The connection has ended, with its last word on what it heard or without. */
    end(transcript = ''): string {
      earlier = continued(earlier, transcript.trim() || continued(committed, interim));
      committed = interim = '';
      return earlier;
    },
  };
}
