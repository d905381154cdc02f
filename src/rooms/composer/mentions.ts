export interface TextSelection {
  start: number;
  end: number;
}

const TRAILING_QUERY = /@([^\s@]*)$/;

/**
 * Whether the person has just typed an "@" at the end of the text. Elsewhere, an "@" doesn't open
 * the picker.
 */
export const shouldOpenMentionPicker = (previous: string, next: string): boolean =>
  next.length > previous.length && next.endsWith('@') && !previous.endsWith('@');

/**
 * Chinese keyboards may type a full-width "＠". It becomes a plain "@", so that it opens the picker
 * too.
 */
export const withPlainAt = (typed: string): string => typed.replace(/＠$/, '@');

/** The text typed after the last "@". Null if there is no "@", or if that text contains a blank. */
export const getMentionQuery = (text: string): string | null =>
  TRAILING_QUERY.exec(text)?.[1] ?? null;

/**
 * Adds "@name" to the end of the text. With `replaceQuery`, the name replaces the text typed after
 * the last "@".
 */
export function insertMentionToken(text: string, alias: string, replaceQuery = false): string {
  const query = replaceQuery ? (getMentionQuery(text) ?? '') : '';
  const kept = text.slice(0, text.length - query.length);
  if (kept.endsWith('@')) return `${kept}${alias} `;
  return `${kept}${/\S$/.test(kept) ? ' ' : ''}@${alias} `;
}

export const cursorAtEnd = ({ length }: string): TextSelection => ({ start: length, end: length });

export function createMentionInsertion(
  text: string,
  alias: string,
  replaceQuery = false,
): { text: string; selection: TextSelection } {
  const inserted = insertMentionToken(text, alias, replaceQuery);
  return { text: inserted, selection: cursorAtEnd(inserted) };
}

/**
 * Whether the text contains "@name". No blank has to follow, because Chinese text has none there.
 */
export const containsMentionToken = (text: string, alias: string): boolean =>
  text.includes(`@${alias}`);
