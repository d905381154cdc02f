/** Line numbers start at 1, and both ends belong to the range. */
export interface LineRange {
  start: number;
  end: number;
}

export const targetRange = (line = 0, endLine = line): LineRange | undefined =>
  line > 0 ? { start: line, end: Math.max(line, endLine) } : undefined;
