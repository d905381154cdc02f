import { UNSEEN } from './visibleText';

/** So many empty lines or blanks that they could push the rest of the command off the screen. */
export interface Gap {
  kind: 'lines' | 'blanks';
  /** The number of empty lines or of blank characters. */
  count: number;
  text: string;
}

/**
 * White space, invisible characters, and two characters that look empty: a Braille cell without dots, and a
 * musical note without a head.
 */
const BLANK = String.raw`[\s\u2800\u{1D159}${UNSEEN}]`;
const IN_LINE = String.raw`(?:(?!\n)${BLANK})*`;
/** More than three empty lines, or more than forty blanks. */
const GAP = new RegExp(`((?:${IN_LINE}\\n){5,}${IN_LINE}|${BLANK}{41,})`, 'u');
/**
 * Splits a gap into three parts: its first line break, the middle, and its last line break with up to 40
 * characters of indentation. Only the middle is replaced by a mark.
 */
const ENDS = /^(\n?)([\s\S]*?)(\n[ \t]{0,40})?$/u;

/**
 * Splits a command into texts and gaps. The screen shows a mark for each gap, so that the person notices
 * the text after it.
 */
export function commandParts(command: string): (string | Gap)[] {
  // `GAP` has a group, so `split` returns texts and gaps in turn.
  return command
    .split(GAP)
    .flatMap((part, index) => (index % 2 ? partsOfGap(part) : part))
    .filter((part) => part !== '');
}

function partsOfGap(blanks: string): (string | Gap)[] {
  const [, before = '', text = '', after = ''] = ENDS.exec(blanks) ?? [];
  if (!text) return [blanks];
  const emptyLines = blanks.split('\n').length - 2;
  const gap: Gap =
    emptyLines > 3
      ? { kind: 'lines', count: emptyLines, text }
      : { kind: 'blanks', count: [...text].length, text };
  return [before, gap, after];
}
