import { runtimePlatform } from '@/platform/os';

const LONGEST = 4000;

/** Cuts a text into pieces, at line ends if possible, so that a list draws only the visible ones. */
export function textPieces(text: string, longest = LONGEST): string[] {
  const pieces: string[] = [];
  let rest = text;
  while (rest.length > longest) {
    const lineEnd = rest.lastIndexOf('\n', longest);
    const splitsCharacter = /[\udc00-\udfff]/.test(rest.charAt(longest));
    const end = lineEnd >= 0 ? lineEnd : longest - Number(splitsCharacter);
    pieces.push(rest.slice(0, end));
    rest = rest.slice(lineEnd >= 0 ? end + 1 : end);
  }
  return [...pieces, rest];
}

/**
 * The pieces in which a text is drawn. A browser copies each piece as a line of its own, and so gets the text in one
 * piece. Otherwise, a long line would be copied with line breaks in it.
 */
export const drawnPieces = (text: string, longest?: number): string[] =>
  runtimePlatform === 'web' ? [text] : textPieces(text, longest);
