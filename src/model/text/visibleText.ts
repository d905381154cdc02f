// Some invisible characters change how a text looks. With U+202E, which reverses the writing direction, the
// file `photo[U+202E]gnp.exe` looks like a picture, and a command can look like another one. The functions
// here make such characters visible. Use them only for texts on the screen, not for what is copied, opened
// or run.

/** Returns the _sign_ that is shown in place of an invisible character. */
export type DrawSign = (character: string) => string;

/** Returns the character's number as a sign: "[U+202E]". */
export const signOf: DrawSign = (character) =>
  `[U+${character.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}]`;

/** Invisible characters, for use inside `[…]` in a regular expression. */
export const UNSEEN = String.raw`\p{Cc}\p{Cf}\p{Zl}\p{Zp}\p{Default_Ignorable_Code_Point}`;
const PICTURE = String.raw`\p{Extended_Pictographic}`;
const KEY_CAP = String.raw`[#*\d]\uFE0F\u20E3`;
/** Some characters are shown as pictures only if U+FE0F follows: "⚠️". Agents use many of these. */
const COLOURED = String.raw`${PICTURE}\uFE0F|${KEY_CAP}`;
/**
 * Emoji that consist of several characters (families, professions, skin colours), and flags whose country
 * is spelled in invisible letters.
 */
const JOINED = String.raw`${PICTURE}(?:[\uFE0E\uFE0F\u{1F3FB}-\u{1F3FF}]|\u200D${PICTURE})+|\u{1F3F4}[\u{E0020}-\u{E007F}]+`;
/** Scripts in which an invisible character decides the form of a letter, from Arabic to Mongolian. */
const JOINING_SCRIPT = String.raw`[\u0600-\u109F\u1780-\u18AF]`;
/** A letter with the invisible character that decides its form. */
const LETTER_WITH_FORM = String.raw`(?![${UNSEEN}])${JOINING_SCRIPT}[\u200B-\u200D\u180B-\u180F]`;
/** In Chinese and Japanese names, an invisible character can decide the form of the character before it. */
const HAN = String.raw`\p{Script=Han}[\uFE00-\uFE02\u{E0100}-\u{E01EF}]`;

// Each pattern finds invisible characters. What matches the group in parentheses stays as it is. Code keeps
// Windows line breaks (`\r\n`), while a command shows every `\r` as a sign.
const inCommands = new RegExp(`([\\n\\t]|${COLOURED})|[${UNSEEN}]`, 'gu');
const inCode = new RegExp(`(\\r\\n|[\\n\\t]|${COLOURED})|[${UNSEEN}]`, 'gu');
const inNames = new RegExp(
  `(${JOINED}|${KEY_CAP}|${HAN}|${LETTER_WITH_FORM}(?=${JOINING_SCRIPT}))|[${UNSEEN}]`,
  'gu',
);

const drawWith =
  (pattern: RegExp) =>
  (text: string, draw: DrawSign = signOf) =>
    text.replace(pattern, (match, kept?: string) => kept ?? draw(match));

/** For code: shows a sign such as "[U+202E]" in place of each invisible character. */
export const visibleCode = drawWith(inCode);

/**
 * For the name of a file: like `visibleCode`, but keeps the invisible characters that an emoji or a script
 * needs, and shows line breaks as signs.
 */
export const visibleName = drawWith(inNames);

/** For a text that contains names and may have several lines. */
export const visibleSentence = (text: string): string =>
  text.replace(/[^\n]+/g, (line) => visibleName(line));

const RIGHT_TO_LEFT =
  /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC\u{10800}-\u{10FFF}\u{1E800}-\u{1EFFF}]/u;
/** Makes all text up to `AS_BEFORE` run from left to right. */
const FROM_THE_LEFT = '\u200E\u202D';
const AS_BEFORE = '\u202C';
const withSigns = drawWith(inCommands);

/**
 * For a command that a person is asked to allow: shows it from left to right, in the order in which it
 * runs. Otherwise Hebrew or Arabic letters would reverse the order of the words and symbols between them.
 */
export const visibleCommand = (text: string): string =>
  withSigns(text).replace(/[^\n]+/g, (line) =>
    RIGHT_TO_LEFT.test(line) ? `${FROM_THE_LEFT}${line}${AS_BEFORE}` : line,
  );
