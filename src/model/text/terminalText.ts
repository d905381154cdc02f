// What programs print for a terminal, for places that are none.

const ESCAPE = String.raw`\u001b`;
/** Begins most sequences. A few old programs print the single character. */
const CONTROL = String.raw`(?:${ESCAPE}\[|\u009b)`;

const COLOURS = new RegExp(String.raw`${ESCAPE}\[[\d;:]*m`, 'g');

/** Moves the cursor to the beginning of its line, as a carriage return does. */
const TO_LINE_START = new RegExp(String.raw`${CONTROL}(?:[01]?G|\d{3,}D)`, 'g');

/** Moves the cursor to the right, which keeps two words apart. */
const ONWARDS = new RegExp(String.raw`${CONTROL}\d*C`, 'g');

/**
 * A colour, a move of the cursor or an erasure; the title of the window or the address behind a link,
 * which a bell or an escape ends; and the short ones that set the terminal up. The text may end within one.
 */
const SEQUENCE = new RegExp(
  [
    String.raw`${CONTROL}[0-?]*[ -\/]*(?:[@-~]|$)`,
    String.raw`${ESCAPE}\][^\u0007${ESCAPE}\n]*(?:\u0007|${ESCAPE}\\|${ESCAPE}?$)`,
    String.raw`${ESCAPE}[ -\/]?(?:[0-Z\\^-~]|$)`,
  ].join('|'),
  'g',
);

export const withoutColours = (text: string): string => text.replace(COLOURS, '');

/** A backspace moves the cursor, and the next character takes the place of the one that stands there. */
function typedOver(text: string): string {
  if (!text.includes('\b')) return text;
  const characters: string[] = [];
  let cursor = 0;
  for (const character of text) {
    if (character === '\b') cursor = Math.max(0, cursor - 1);
    else characters[cursor++] = character;
  }
  return characters.join('');
}

/** Of a line that was written over, as a progress bar is, the last state in which it showed something. */
function lastState(line: string): string {
  const states = line.split('\r');
  return typedOver(states.findLast((state) => state.trim()) ?? states[0] ?? '');
}

const MARKS = /[\b\r\u001b\u009b]/;

/** The output of a program as lines to read. */
export function terminalText(output: string): string {
  // Most output has none, and may have megabytes.
  if (!MARKS.test(output)) return output;
  return output
    .replace(TO_LINE_START, '\r')
    .replace(ONWARDS, ' ')
    .replace(SEQUENCE, '')
    .replace(/[^\n]+/g, lastState);
}
