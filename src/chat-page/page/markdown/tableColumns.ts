import type { Token, Tokens } from 'marked';

/** What decides how wide a column of a table is. */
export interface TableColumn {
  longestWord: string;
  longestText: string;
}

/** Chinese, Japanese and Korean characters, and emoji. Each is as wide as two letters. */
const WIDE = '\\u1100-\\u11ff\\u2e80-\\u{10ffff}';
const wideLetter = new RegExp(`[${WIDE}]`, 'gu');
/**
 * Words end at a space, after a hyphen, or beside a wide letter. "2026-01-31" is one word, and so are up to four
 * wide letters: a line may break between them, but a short Chinese name is easier to read on one line.
 */
const word = new RegExp(`(?:[^\\s${WIDE}\\-]|-\\d)+-?|[${WIDE}]{1,4}`, 'gu');

/** The width of a text, in letters. */
export const widthInLetters = (text: string): number => text.replace(wideLetter, '..').length;

function longest(texts: readonly string[]): string {
  const widths = texts.map(widthInLetters);
  const width = widths.reduce((most, each) => Math.max(most, each), 0);
  return texts[widths.indexOf(width)] ?? '';
}

/** The text without its marks, and without the addresses of links. Two dots stand for the padding of code. */
const textOf = (tokens: readonly Token[]): string =>
  tokens
    .map(({ type, tokens: inner, text = ' ' }: Tokens.Generic) =>
      inner ? textOf(inner) : type === 'codespan' ? `${text}..` : text,
    )
    .join('');

/** `asWritten` changes the text of a cell before it is measured. */
export function tableColumns(
  { header, rows }: Tokens.Table,
  asWritten = (text: string) => text,
): TableColumn[] {
  return header.map((_, column) => {
    const texts = [header, ...rows].map((row) => asWritten(textOf(row[column]?.tokens ?? [])));
    const longestWords = texts.map((text) => longest(text.match(word) ?? []));
    return { longestWord: longest(longestWords), longestText: longest(texts) };
  });
}
