import { cutText } from './cutText';

/** A text in parts of at most so many units, cut between lines where that goes, else between words. */
export function splitText(text: string, length: number): string[] {
  if (text.length <= length) return [text];
  const gap = ['\n', ' '].map((mark) => text.lastIndexOf(mark, length)).find((at) => at > 0);
  const part = gap === undefined ? cutText(text, length) : text.slice(0, gap);
  return [part, ...splitText(text.slice(gap === undefined ? part.length : gap + 1), length)];
}
