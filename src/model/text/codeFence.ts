/** The line that opens a fenced code block. */
export interface FenceOpening {
  /** Indentation and the marks of the lists and quotations around the block. */
  prefix: string;
  marks: string;
  info: string;
}

const OPENING = /^((?:[ \t>]|(?:[-*+]|\d{1,9}[.)])[ \t])*)(`{3,}(?![^`]*`)|~{3,})(.*)/;

export function parseFenceOpening(line: string): FenceOpening | null {
  const [, prefix = '', marks, info = ''] = OPENING.exec(line) ?? [];
  return marks ? { prefix, marks, info } : null;
}

/**
 * Whether a line closes the code block. Marks that are indented much deeper than the opening ones, or
 * stand in another quotation, are part of the code.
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
