/** The line that opens a fenced code block. */
export interface FenceOpening {
  /** What is in front of the fence: indentation, and the signs of lists and quotations around the block. */
  prefix: string;
  /** The fence itself: three or more "`" or "~". */
  marks: string;
  /** The text behind the fence, usually the language of the code. */
  info: string;
}

const OPENING = /^((?:[ \t>]|(?:[-*+]|\d{1,9}[.)])[ \t])*)(`{3,}(?![^`]*`)|~{3,})(.*)/;

export function parseFenceOpening(line: string): FenceOpening | null {
  const [, prefix = '', marks, info = ''] = OPENING.exec(line) ?? [];
  return marks ? { prefix, marks, info } : null;
}

/**
 * Whether a line closes the code block. A fence that is indented much deeper than the opening one, or is in
 * another quotation, is part of the code.
 */
export function closesFence(line: string, opening: FenceOpening): boolean {
  const other = parseFenceOpening(line);
  return (
    !!other &&
    !other.info.trim() &&
    other.marks.startsWith(opening.marks) &&
    other.prefix.length <= opening.prefix.length + 3 &&
    other.prefix.replace(/\s/g, '') === opening.prefix.replace(/[^>]/g, '')
  );
}
