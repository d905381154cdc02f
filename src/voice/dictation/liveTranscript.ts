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

/** Two texts of the same speech often differ in their punctuation and blanks. */
const lettersOf = (text: string) => text.replace(/[^\p{L}\p{M}\p{N}]/gu, '');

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
  /** The words of the current connection whose sound needs no repetition. */
  let settled = '';
  /** The whole text when the last connection was lost. It is shown until the next one has found as many words. */
  let beforeLoss = '';

  /** A partial text usually repeats the words of the final text before it. */
  const joined = () =>
    lettersOf(interim).startsWith(lettersOf(committed))
      ? interim.trim()
      : continued(committed, interim);
  const orBeforeLoss = (text: string) =>
    lettersOf(text).length < lettersOf(beforeLoss).length ? beforeLoss : text;
  const shown = () => orBeforeLoss(continued(earlier, interim.trim() || committed));

  function startAnew(): void {
    committed = interim = settled = '';
  }

  return {
    partial(text: string): string {
      interim = text;
      return shown();
    },

    final(text: string): string {
      if (text.trim()) {
        committed = text.trim();
        interim = '';
      }
      return shown();
    },

    /** The current connection has heard all repeated sound. If it has found any words, only these count. */
    caughtUp(): string {
      if (joined()) beforeLoss = '';
      return shown();
    },

    /** The next connection will not get the sound of the words so far. */
    settle(): void {
      settled = joined();
    },

    /**
     * The connection is lost. The next one gets the sound since the last call of `settle`, and its words will
     * replace those of this sound.
     */
    endBeforeRepeat(): string {
      beforeLoss = orBeforeLoss(continued(earlier, joined()));
      earlier = continued(earlier, settled);
      startAnew();
      return beforeLoss;
    },

    /** The connection has ended, and the next one will get none of its sound. */
    end(): string {
      earlier = orBeforeLoss(continued(earlier, joined()));
      beforeLoss = '';
      startAnew();
      return earlier;
    },
  };
}
