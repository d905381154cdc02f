import temml from 'temml';
import { escapeHtml } from '@/model/text/escapeHtml';
import { maskMarkup } from '@/model/text/maskMarkup';
import { unusedWord } from '@/model/text/unusedWord';

interface Expression {
  /** The formula as it was written, with its delimiters. */
  written: string;
  tex: string;
  display: boolean;
}

/**
 * A markdown text in which placeholders replace the formulas. The converter leaves the placeholders
 * unchanged. Afterwards `render` replaces them by drawn formulas. In code and in attributes, `asWritten`
 * replaces them by the formulas' source.
 */
export interface ExtractedMaths {
  markdown: string;
  render: (html: string) => string;
  asWritten: (text: string) => string;
  /** Removes the line breaks around a formula that is drawn on a line of its own anyway. */
  withoutBreaks: (text: string) => string;
  isFormulaAlone: (text: string) => boolean;
}

/**
 * No formula begins after these: the end of a regular expression ("\d+$"), a column of R ("df$x"),
 * a number that stays as it is ("$9.8$m/s").
 */
const NO_FORMULA_AFTER = String.raw`[\\$]|(?:\\[dws]|\])[+*?]|[a-z](?=\$[a-z])|\$\d+(?:[.,]\d+)?`;
/**
 * No formula begins with these: a number alone, "$.get", "$/", or a text that closes a bracket from
 * before the dollar sign.
 */
const NO_FORMULA_BEGINS_WITH = String.raw`[\s，。、；?@#/'"]|\.[a-z]|\d+(?:[.,]\d+)?\$|[^([\\$\n]*\)`;
/** No formula ends with these: the dollar sign behind them begins the name of a variable. */
const NO_FORMULA_ENDS_WITH = String.raw`[/:@=.,;%&<>([{|?^~"→、；：，。？！（）《》【】“”…\u4e00-\u9fff-]|(?<!\^)[+*]|[^\w)}\]'"]['!]|\([a-z]{3,6}\)`;
/**
 * Matches a formula in running text, but no prices ("$5 and $10", "$5-$10", "$5$") and no variables of
 * programs. So a dollar sign before a capital or a brace ends no formula ("$HOME/bin:$PATH"). Nor does
 * the second dollar sign in "$dir/$file", "$name,$age" and "$('a').on($el)".
 */
const INLINE = new RegExp(
  String.raw`(?<!${NO_FORMULA_AFTER})\$(?!${NO_FORMULA_BEGINS_WITH})((?:\\\$|[^$\n])+)(?<![\s\\])` +
    String.raw`(?!(?<=${NO_FORMULA_ENDS_WITH})\$[a-z_(])\$(?![\dA-Z{])`,
  'g',
);

const DELIMITED: [pattern: RegExp, display: boolean][] = [
  [/(?<!\\)\\\[((?:[^\\]|\\[^[])+?)\\\]/g, true],
  [/\$\$([\s\S]+?)\$\$/g, true],
  [/(?<!\\)\\\(((?:[^\\]|\\[^(])+?)\\\)/g, false],
  // In "10$\mu$F" the last dollar sign ends a formula, and "$F" is no variable of a shell.
  [/(?<![\\$])\$(\^?\{?\\[a-zA-Z]{2,}\}?)\$(?=[A-Z])/g, false],
  [INLINE, false],
];

/**
 * A formula that defines macros is shown as source: macros that call each other can turn a few lines into
 * millions of symbols.
 */
const DEFINES_MACRO = /\\(?:[egx]?def|(?:future)?let|(?:new|renew|provide)command)(?![a-zA-Z])/;
/**
 * Matches `\begin{alignat}{9999999}`, which would make as many columns. Also matches each `\begin` whose
 * name is not made of plain letters, since the name could be "alignat" in another spelling.
 */
const ENDLESS_COLUMNS =
  /\\begin(?!\s*\{(?:align(?:ed)?at\*?\}\s*(?:\{\d\d?\}|\d)|(?!align(?:ed)?at)[a-zA-Z]+\*?\}))/;
/** These draw their argument two or three times, so each one inside another multiplies the work. */
const COPIES_ARGUMENT = /\\(?:cancelto|(?:math)?llap|equilibrium)|<=>>|<<=>/g;
const MOST_COPYING = 3;
const ROW_END = /\\(?:\\|cr|newline)/;
const MOST_CELLS = 20_000;

const unchanged = (text: string) => text;
const NONE = {
  render: unchanged,
  asWritten: unchanged,
  withoutBreaks: unchanged,
  isFormulaAlone: () => false,
};

export function extractMathExpressions(text: string): ExtractedMaths {
  if (!/\$|\\[[(]/.test(text)) return { markdown: text, ...NONE };

  const expressions: Expression[] = [];
  // The text doesn't contain this word, so no part of the text looks like a placeholder.
  const end = `END${unusedWord(text)}`;
  const placeholder = new RegExp(`VTMATH(?:INLINE|BLOCK)TOKEN(\\d+)${end}`, 'g');
  const alone = `VTMATHBLOCKTOKEN\\d+${end}`;
  const breaksAround = new RegExp(`\\n(?= *${alone})|(?<=${alone}) *\\n`, 'g');
  const onlyAlone = new RegExp(`^\\s*${alone}\\s*$`);
  const replace = (piece: string, by: (expression: Expression) => string) =>
    piece.replace(placeholder, (match, index: string) => {
      const expression = expressions[Number(index)];
      return expression ? by(expression) : match;
    });
  const asWritten = (piece: string) => replace(piece, ({ written }) => written);

  // Tags are not masked, because the text between "$a < b$" and "$c > d$" looks like one.
  let { masked, restore } = maskMarkup(text, ['code', 'links', 'urls']);
  for (const [pattern, display] of DELIMITED) {
    masked = masked.replace(pattern, (match, inner: string) => {
      const tex = asWritten(restore(inner));
      // Delimiters with code or an address between them do not belong together.
      if (/`|~~~|:\/\//.test(tex)) return match;
      expressions.push({ written: asWritten(restore(match)), tex: unquoted(tex), display });
      return `VTMATH${display ? 'BLOCK' : 'INLINE'}TOKEN${expressions.length - 1}${end}`;
    });
  }
  return {
    markdown: restore(masked),
    render: (html) => replace(html, renderMathExpression),
    asWritten,
    withoutBreaks: (piece) => piece.replace(breaksAround, ' '),
    isFormulaAlone: (piece) => onlyAlone.test(piece),
  };
}

/** Removes the ">" at the beginning of each line from a formula in a quotation. */
function unquoted(tex: string): string {
  return /\n[ >]*> *$/.test(tex) ? tex.replace(/\n[ >]*>/g, '\n') : tex;
}

function renderMathExpression({ tex, display }: Expression): string {
  const source = tex.trim();
  const kind = display ? 'chat-math-block' : 'chat-math-inline';
  const mathml = toMathml(source, display);
  if (mathml) {
    const dollars = display ? '$$' : '$';
    const copied = escapeHtml(dollars + source + dollars);
    return `<span class="${kind}" data-formula="${copied}">${mathml}</span>`;
  }
  const tag = display ? 'span' : 'code';
  return `<${tag} class="${kind} chat-math-fallback">${escapeHtml(source)}</${tag}>`;
}

/**
 * Short rows of a matrix are filled up with empty cells, so a short source can make a great number of
 * cells.
 */
function makesTooManyCells(source: string): boolean {
  const widths = source.split(ROW_END).map((row) => row.split('&').length - 1);
  return (
    ENDLESS_COLUMNS.test(source) ||
    widths.some((width) => width * widths.length > source.length) ||
    // A `\\` inside a cell ends no row, so one row may have the cells of all `widths` together.
    widths.reduce((sum, width) => sum + width) * widths.length > MOST_CELLS
  );
}

function toMathml(source: string, display: boolean): string | null {
  const copying = source.match(COPIES_ARGUMENT)?.length ?? 0;
  if (DEFINES_MACRO.test(source) || copying > MOST_COPYING || makesTooManyCells(source))
    return null;
  try {
    return temml.renderToString(source, {
      displayMode: display,
      throwOnError: true,
      trust: false,
      // Long formulas in a sentence break at their operators, and no `\rule` can fill the screen.
      wrap: 'tex',
      maxSize: [40, 400],
    });
  } catch {
    return null;
  }
}
