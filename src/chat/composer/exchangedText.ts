import { runtimePlatform } from '@/platform/os';

/**
 * A text that the app has put into the field in place of another. The person may not have seen it yet.
 */
export interface ExchangedText {
  text: string;
  /** The text that the field has reported last. */
  before: string;
  /** From this time of `performance.now` on, the person has seen the text. */
  until: number;
}

/** After this time, somebody who is typing has seen the new text. */
const SEEN_AFTER_MS = 1000;
/**
 * After this time a phone's field has been emptied. The time is short, so that the next letter is not
 * taken for a late report of a sent text that begins with the same letter.
 */
const EMPTIED_AFTER_MS = 300;

export const exchanged = (before: string, text: string): ExchangedText => ({
  before,
  text,
  until: performance.now() + (text ? SEEN_AFTER_MS : EMPTIED_AFTER_MS),
});

/** Whether the field shows a text from the app with a delay, as on a phone. */
export const fieldLags = runtimePlatform !== 'web';

/**
 * Puts the text that was typed behind a returned message on a line of its own. A message may come back into
 * an empty field while the person is already typing the next one. Call this only while no input method is
 * composing a word.
 */
export function setApart(text: string, returned: string): string {
  const typed = text.startsWith(returned) && text.slice(returned.length).trimStart();
  return returned && typed ? `${returned}\n${typed}` : text;
}

/**
 * Returns `text` with the change that the last key press has made. A phone's field may not show the new
 * `text` yet. It then reports `before` with this change.
 */
export function repeatChange(reported: string, text: string, before: string): string {
  const isEmptied = !reported && !before;
  const isShown =
    !!text && (reported.startsWith(text) || (!!reported && text.startsWith(reported)));
  if (isEmptied || isShown) return reported;
  if (reported.startsWith(before)) return text + reported.slice(before.length);
  if (text && before.startsWith(reported)) {
    return text.slice(0, text.length - (before.length - reported.length));
  }
  return reported;
}
