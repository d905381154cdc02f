// A mark for the writing direction can make the file `photo[U+202E]gnp.exe` look like a picture, and a
// command look like another one. These functions make such characters visible. They change only what is
// drawn; what is copied, opened or run stays as it is.

/** Draws one character that shows nothing by itself. */
export type DrawSign = (character: string) => string;

export const signOf: DrawSign = (character) =>
  `[U+${character.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}]`;

/** Invisible characters, for the character class of a regular expression. */
export const UNSEEN = String.raw`\p{Cc}\p{Cf}\p{Zl}\p{Zp}\p{Default_Ignorable_Code_Point}`;
const PICTURE = String.raw`\p{Extended_Pictographic}`;
const KEY_CAP = String.raw`[#*\d]\uFE0F\u20E3`;
/**
 * Some characters are drawn as pictures only with U+FE0F behind them: "⚠️". Agents print many of these.
 */
const COLOURED = String.raw`${PICTURE}\uFE0F|${KEY_CAP}`;
/**
 * Emoji that are joined from several characters (families, professions, skin colours), and flags that are
 * spelled in invisible letters.
 */
const JOINED = String.raw`${PICTURE}(?:[\uFE0E\uFE0F\u{1F3FB}-\u{1F3FF}]|\u200D${PICTURE})+|\u{1F3F4}[\u{E0020}-\u{E007F}]+`;
/** Scripts in which an invisible joiner chooses the form of a letter, from Arabic to Mongolian. */
const JOINING_SCRIPT = String.raw`[\u0600-\u109F\u1780-\u18AF]`;
const FORMED = String.raw`(?![${UNSEEN}])${JOINING_SCRIPT}[\u200B-\u200D\u180B-\u180F]`;
/** In Chinese and Japanese names, an invisible character can choose the form of the one before it. */
const HAN = String.raw`\p{Script=Han}[\uFE00-\uFE02\u{E0100}-\u{E01EF}]`;

const inCommands = new RegExp(`([\\n\\t]|${COLOURED})|[${UNSEEN}]`, 'gu');
const inCode = new RegExp(`(\\r\\n|[\\n\\t]|${COLOURED})|[${UNSEEN}]`, 'gu');
const inNames = new RegExp(
  `(${JOINED}|${KEY_CAP}|${HAN}|${FORMED}(?=${JOINING_SCRIPT}))|[${UNSEEN}]`,
  'gu',
);

const drawWith =
  (pattern: RegExp) =>
  (text: string, draw: DrawSign = signOf) =>
    text.replace(pattern, (match, kept?: string) => kept ?? draw(match));

/** Code, with a sign such as "[U+202E]" for each invisible character. */
export const visibleCode = drawWith(inCode);

/** The same for the name of a file. Invisible characters that an emoji or a script needs stay. */
export const visibleName = drawWith(inNames);

/** The same for a text with names in it, which may have several lines. */
export const visibleSentence = (text: string): string =>
  text.replace(/[^\n]+/g, (line) => visibleName(line));

const RIGHT_TO_LEFT =
  /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC\u{10800}-\u{10FFF}\u{1E800}-\u{1EFFF}]/u;
const FROM_THE_LEFT = '\u200E\u202D';
const AS_BEFORE = '\u202C';
const withSigns = drawWith(inCommands);

/**
 * A command that a person is asked to allow, drawn from left to right in the order in which it runs.
 * Hebrew or Arabic letters would otherwise reverse the signs between them.
 */
export const visibleCommand = (text: string): string =>
  withSigns(text).replace(/[^\n]+/g, (line) =>
    RIGHT_TO_LEFT.test(line) ? `${FROM_THE_LEFT}${line}${AS_BEFORE}` : line,
  );
