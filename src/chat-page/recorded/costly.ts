/**
 * Makes long texts whose markup is expensive to parse, along with ordinary prose to compare them
 * with. Each pattern is a function of a size, so that each place can ask for lines of its own
 * length and repeat them up to about SIZE. Sizes are counted in UTF-8 bytes.
 */
const SIZE = 100_000;

const bytes = (text: string) => new TextEncoder().encode(text).length;

/**
 * Rounds down to whole copies, but gives at least one, even if the piece is larger than the size.
 */
const repeated = (piece: string, size = SIZE) =>
  piece.repeat(Math.max(1, Math.floor(size / bytes(piece))));

/**
 * For brackets and a size of 2000 the depth is 1000: 1000 openings, one "a" and 1000 closings.
 */
const nested = (opening: string, closing: string) => (size: number) => {
  const depth = Math.floor(size / bytes(opening + closing));
  return `${opening.repeat(depth)}a${closing.repeat(depth)}`;
};

const unclosed = (opening: string) => (size: number) => repeated(opening, size);

/** Ordinary text, with which the costly answers are compared. */
export const prose = repeated(
  'The upload goes on **where it stopped**, and nothing is sent twice. It keeps no state between ' +
    'two files, so it can be tested with a list of bytes and a fake clock. A failure is tried again ' +
    'after a second, then after two, and three times at most.\n\n',
);

const LINES: Record<string, (size: number) => string> = {
  'open brackets': unclosed('[a'),
  'open brackets and underscores': unclosed('[ a_'),
  'nested brackets': nested('[', ']'),
  'unclosed links': unclosed('[a](b'),
  'unclosed images': unclosed('![a](<b'),
  'nested emphasis': nested('*a **a ', ' a** a*'),
  'nested Chinese emphasis': nested('**甲 *乙 ', ' 乙* 甲**'),
  'nested Chinese emphasis without blanks': nested('**中*文', '文*中**'),
  'one emphasis after another': unclosed('a*'),
  'one bracket after another': unclosed('[a]'),
  'unclosed emphasis': unclosed('**甲 '),
};

/**
 * The line length decides how much markup one block holds: "[a" is repeated 3950 times in a line
 * of 7900 bytes, but 125 times in one of 250.
 */
const PLACES: Record<string, (line: (size: number) => string) => string> = {
  'in one paragraph': (line) => line(SIZE),
  'in paragraphs just short enough to be read': (line) => repeated(`${line(7900)}\n\n`),
  'in short paragraphs': (line) => repeated(`${line(250)}\n\n`),
  'in a quoted list': (line) => repeated(`> - ${line(2000)}\n`),
  'in cells': (line) => `a|b\n-|-\n${repeated(`${line(2000)}|b\n`)}`,
};

/**
 * Each macro calls the one before it twice, so \h expands to 300 × 2^7 = 38,400 letters from a
 * short source.
 */
const macros = [...'abcdefgh']
  .map(
    (name, index) =>
      `\\def\\${name}{${index ? `\\${'abcdefgh'[index - 1]}`.repeat(2) : 'x'.repeat(300)}}`,
  )
  .join('');

/** Answers of 100 KB that are made to keep a markdown converter busy, by name. */
export const costlyAnswers: [name: string, text: string][] = [
  ['macros', repeated(`$$${macros}\\h$$\n\n`)],
  [
    'tables of short rows',
    repeated(`${'a|'.repeat(500)}\n${'-|'.repeat(500)}\n${'a\n'.repeat(1000)}\n`),
  ],
  ...Object.entries(LINES).flatMap(([what, line]) =>
    Object.entries(PLACES).map(([where, place]): [string, string] => [
      `${what} ${where}`,
      place(line),
    ]),
  ),
];
