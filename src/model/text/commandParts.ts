import { UNSEEN } from './visibleText';

/** So many empty lines or blanks that they could push the rest of the command out of sight. */
export interface Gap {
  kind: 'lines' | 'blanks';
  /** Empty lines, or else blank characters. */
  count: number;
  text: string;
}

/**
 * White space, invisible characters, and two characters that are drawn empty: a Braille cell without
 * dots, and a note without its head.
 */
const BLANK = String.raw`[\s\u2800\u{1D159}${UNSEEN}]`;
const IN_LINE = String.raw`(?:(?!\n)${BLANK})*`;
/** More than three empty lines, or more than forty blanks. */
const GAP = new RegExp(`((?:${IN_LINE}\\n){5,}${IN_LINE}|${BLANK}{41,})`, 'u');
/** Of a gap, the first and the last line break and the indentation after it are drawn as they are. */
const ENDS = /^(\n?)([\s\S]*?)(\n[ \t]{0,40})?$/u;

/**
 * Splits a command that waits for a permission into texts and gaps. The screen draws a mark for each gap,
 * which shows that more follows. The parts together are the whole command.
 */
export function commandParts(command: string): (string | Gap)[] {
  return command
    .split(GAP)
    .flatMap((part, index) => (index % 2 ? partsOfGap(part) : part))
    .filter((part) => part !== '');
}

function partsOfGap(blanks: string): (string | Gap)[] {
  const [, before = '', text = '', after = ''] = ENDS.exec(blanks) ?? [];
  const emptyLines = blanks.split('\n').length - 2;
  const gap: Gap =
    emptyLines > 3
      ? { kind: 'lines', count: emptyLines, text }
      : { kind: 'blanks', count: [...text].length, text };
  return [before, gap, after];
}
