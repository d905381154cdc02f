import { runtimePlatform } from '@/platform/os';

/** The app has put a text in the place of what the field showed, and nobody may have seen it yet. */
export interface ExchangedText {
  text: string;
  /** The text that the field has reported last. */
  before: string;
  /** By `performance.now`. */
  until: number;
}

/** After this time, somebody who is typing has seen the new text. */
const SEEN_AFTER_MS = 1000;
/** After this time, a phone's field is empty. Nobody sends a letter and types it again that soon. */
const EMPTIED_AFTER_MS = 300;

export const exchanged = (before: string, text: string): ExchangedText => ({
  before,
  text,
  until: performance.now() + (text ? SEEN_AFTER_MS : EMPTIED_AFTER_MS),
});

/** A phone's field shows late what the app puts into it. A browser's never does. */
export const fieldLags = runtimePlatform !== 'web';

/**
 * Somebody may go on typing just as a message comes back into their empty field. They have not seen
 * it, and are writing another one, which gets a line of its own. To be called once no input method
 * is at work.
 */
export function setApart(text: string, returned: string): string {
  const typed = text.startsWith(returned) && text.slice(returned.length).trimStart();
  return returned && typed ? `${returned}\n${typed}` : text;
}

/**
 * A phone's field that does not show `text` yet reports what stood there `before`, changed by the
 * last key. This gives `text` with the same change.
 */
export function typedUnseen(reported: string, text: string, before: string): string {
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
