// Programs write commands for the terminal into their output: for colours, or to move the cursor. The
// functions here remove these commands, so that people can read the output outside of a terminal.

const ESCAPE = String.raw`\u001b`;
/** Most commands to a terminal begin with these two characters. Some old programs use a single one. */
const CONTROL = String.raw`(?:${ESCAPE}\[|\u009b)`;

const COLOURS = new RegExp(String.raw`${ESCAPE}\[[\d;:]*m`, 'g');

/**
 * Moves the cursor to the beginning of its line, as a carriage return does: to column 0 or 1, or 100 or more
 * columns to the left.
 */
const TO_LINE_START = new RegExp(String.raw`${CONTROL}(?:[01]?G|\d{3,}D)`, 'g');

/** Moves the cursor to the right. Programs use this instead of spaces between two words. */
const ONWARDS = new RegExp(String.raw`${CONTROL}\d*C`, 'g');

const COLOUR_MOVE_OR_ERASURE = String.raw`${CONTROL}[0-?]*[ -\/]*(?:[@-~]|$)`;
/** Ends with a bell character, or with an escape and a backslash. */
const WINDOW_TITLE_OR_LINK = String.raw`${ESCAPE}\][^\u0007${ESCAPE}\n]*(?:\u0007|${ESCAPE}\\|${ESCAPE}?$)`;
const TERMINAL_SETTING = String.raw`${ESCAPE}[ -\/]?(?:[0-Z\\^-~]|$)`;

/** Any command to a terminal. The last one may be cut off by the end of the text. */
const COMMAND = new RegExp(
  [COLOUR_MOVE_OR_ERASURE, WINDOW_TITLE_OR_LINK, TERMINAL_SETTING].join('|'),
  'g',
);

export const withoutColours = (text: string): string => text.replace(COLOURS, '');

/** Applies backspaces: the character after a backspace replaces the one before it. */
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

/**
 * To draw a progress bar, a program writes the same line again and again, with a carriage return in between.
 * Returns the last version that is not blank.
 */
function lastState(line: string): string {
  const states = line.split('\r');
  return typedOver(states.findLast((state) => state.trim()) ?? states[0] ?? '');
}

const CONTROL_CHARACTER = /[\b\r\u001b\u009b]/;

/** Returns a program's output as lines that people can read. */
export function terminalText(output: string): string {
  // Most output contains no command. Checking this first is much faster for a long text than the
  // replacements below.
  if (!CONTROL_CHARACTER.test(output)) return output;
  return output
    .replace(TO_LINE_START, '\r')
    .replace(ONWARDS, ' ')
    .replace(COMMAND, '')
    .replace(/[^\n]+/g, lastState);
}
