import { UNSEEN } from './visibleText';

/** So many empty lines or blanks that they could push what follows them out of sight. */
export interface Gap {
  kind: 'lines' | 'blanks';
  /** Empty lines, or else blank characters. */
  count: number;
  text: string;
}

/** Two signs have a width but no ink: an empty Braille cell, and a note without its head. */
const BLANK = String.raw`[\s\u2800\u{1D159}${UNSEEN}]`;
const IN_LINE = String.raw`(?:(?!\n)${BLANK})*`;
/** More than three empty lines, or more than forty blanks. */
const GAP = new RegExp(`((?:${IN_LINE}\\n){5,}${IN_LINE}|${BLANK}{41,})`, 'u');
/** A gap's first and last line break stay, and the indentation behind it. */
const ENDS = /^(\n?)([\s\S]*?)(\n[ \t]{0,40})?$/u;

/**
 * A command that waits for a permission, cut into texts and gaps. Whoever draws a mark for each gap
 * shows that more follows. The parts together are the whole command.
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
