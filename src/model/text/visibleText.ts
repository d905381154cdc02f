// A direction mark can make `photo[U+202E]gnp.exe` look like a picture, and an approval like another
// command. These functions change what is drawn; what is copied, opened or run stays as it is.

/** Draws one character that shows nothing by itself. */
export type DrawSign = (character: string) => string;

export const signOf: DrawSign = (character) =>
  `[U+${character.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}]`;

/** Characters that show nothing, to stand in a class. */
export const UNSEEN = String.raw`\p{Cc}\p{Cf}\p{Zl}\p{Zp}\p{Default_Ignorable_Code_Point}`;
const PICTURE = String.raw`\p{Extended_Pictographic}`;
const KEY_CAP = String.raw`[#*\d]\uFE0F\u20E3`;
/** Some signs are pictures only with the mark behind them, and agents print many: "⚠️". */
const COLOURED = String.raw`${PICTURE}\uFE0F|${KEY_CAP}`;
/** Families, professions and colours of skin, and flags that are spelled in unseen letters. */
const JOINED = String.raw`${PICTURE}(?:[\uFE0E\uFE0F\u{1F3FB}-\u{1F3FF}]|\u200D${PICTURE})+|\u{1F3F4}[\u{E0020}-\u{E007F}]+`;
/** From Arabic to Burmese, Khmer and Mongolian: joiners there choose the form of a letter. */
const JOINING_SCRIPT = String.raw`[\u0600-\u109F\u1780-\u18AF]`;
const FORMED = String.raw`(?![${UNSEEN}])${JOINING_SCRIPT}[\u200B-\u200D\u180B-\u180F]`;
/** Names of people and places in Chinese and Japanese choose the form of a character. */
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

/** Code, with a sign for each character that has no width or moves others. */
export const visibleCode = drawWith(inCode);

/** The same for the name of a file, where the joiners of an emoji or a script stay. */
export const visibleName = drawWith(inNames);

/** For a sentence that has names in it, or a title, which may have several lines. */
export const visibleSentence = (text: string): string =>
  text.replace(/[^\n]+/g, (line) => visibleName(line));

const RIGHT_TO_LEFT =
  /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC\u{10800}-\u{10FFF}\u{1E800}-\u{1EFFF}]/u;
const FROM_THE_LEFT = '\u200E\u202D';
const AS_BEFORE = '\u202C';
const withSigns = drawWith(inCommands);

/**
 * What a person is asked to allow, in the order in which it runs: even plain Hebrew or Arabic letters
 * would turn the signs between them around.
 */
export const visibleCommand = (text: string): string =>
  withSigns(text).replace(/[^\n]+/g, (line) =>
    RIGHT_TO_LEFT.test(line) ? `${FROM_THE_LEFT}${line}${AS_BEFORE}` : line,
  );
