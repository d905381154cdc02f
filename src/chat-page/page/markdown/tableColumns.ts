import type { Token, Tokens } from 'marked';

/** What decides how wide a column of a table is. */
export interface TableColumn {
  /** In letters. */
  longestWord: number;
  /** In letters. */
  longestText: number;
  /** In em: the width of the longest date or short Chinese name, which is easier to read on one line. */
  unbroken: number;
}

/** Words end at a space, after a hyphen, or beside a Chinese character. */
const word = /[^\s\u2e80-\uffff-]+-?/g;
/** Dates, and up to four Chinese characters. A browser would break a line inside them. */
const unbroken = /\d+(?:-\d+)+|[\u2e80-\uffff]{1,4}/g;

const NARROW = "IJfijlrt .,:;!'|()-";
const BROAD = 'MWmw';

/** The width of a text, in letters. Chinese, Japanese and Korean characters count more, and so do emoji. */
function widthOf(text: string): number {
  let width = 0;
  for (const letter of text) {
    if (letter >= '\u2e80') width += 1.7;
    else if (NARROW.includes(letter)) width += 0.5;
    else width += BROAD.includes(letter) ? 1.5 : 1;
  }
  return width;
}

/** Slightly too much, because some browsers round the widths of characters up. */
const widthInEm = (text: string) => text.length * (text >= '\u2e80' ? 1.05 : 0.6);

/** The text without its marks, and without the addresses of links. Two dots stand for the padding of code. */
const textOf = (tokens: readonly Token[]): string =>
  tokens
    .map(({ type, tokens: inner, text = ' ' }: Tokens.Generic) =>
      inner ? textOf(inner) : type === 'codespan' ? `${text}..` : text,
    )
    .join('');

const widest = (texts: readonly string[], measure: (text: string) => number): number =>
  texts.reduce((width, text) => Math.max(width, measure(text)), 0);

/** `asWritten` changes the text of a cell before it is measured. */
export function tableColumns(
  { header, rows }: Tokens.Table,
  asWritten = (text: string) => text,
): TableColumn[] {
  return header.map((_, column) => {
    const texts = [header, ...rows].map((row) => asWritten(textOf(row[column]?.tokens ?? [])));
    const partsOf = (kind: RegExp) => texts.flatMap((text) => text.match(kind) ?? []);
    return {
      longestWord: widest(partsOf(word), widthOf),
      longestText: widest(texts, widthOf),
      unbroken: widest(partsOf(unbroken), widthInEm),
    };
  });
}
