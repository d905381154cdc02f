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
 * After this time, a phone's field no longer reports the text that was just sent. The time is short: if the
 * next message begins with the same letter, that letter must not be taken for such a late report.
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
 * Adds a line break between a message that has come back into the field and the text after it. The person
 * may already be typing the next message when the old one comes back. Call this only while no input method
 * is composing a word.
 */
export function setApart(text: string, returned: string): string {
  const typed = text.startsWith(returned) && text.slice(returned.length).trimStart();
  return returned && typed ? `${returned}\n${typed}` : text;
}

/**
 * After the app has replaced `before` by `text`, a phone's field may still show `before`. If the person
 * presses a key, the field then reports `before` with one letter more or less. Returns `text` with the same
 * letter more or less.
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
