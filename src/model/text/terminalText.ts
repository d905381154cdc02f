// What programs print for a terminal, for places that are none.

const ESCAPE = String.raw`\u001b`;

const COLOURS = new RegExp(String.raw`${ESCAPE}\[[\d;:]*m`, 'g');

/** Moves the cursor to the beginning of its line, as a carriage return does. */
const TO_LINE_START = new RegExp(String.raw`${ESCAPE}\[[01]?G`, 'g');

/**
 * A colour, a move of the cursor or an erasure; the place of the cursor kept or taken up again (7, 8);
 * and the letters that `tput sgr0` chooses when it ends a colour. The text may end within one.
 */
const SEQUENCE = new RegExp(
  String.raw`${ESCAPE}(?:\[[0-?]*[ -\/]*(?:[@-~]|$)|[78]|\((?:B|$)|$)`,
  'g',
);

export const withoutColours = (text: string): string => text.replace(COLOURS, '');

/** Of a line that was written over, as a progress bar is, the last state in which it showed something. */
const lastState = (line: string): string =>
  line.split('\r').findLast((state) => state.trim()) ?? '';

/** The output of a program as lines to read. */
export const terminalText = (output: string): string =>
  output
    .replace(TO_LINE_START, '\r')
    .replace(SEQUENCE, '')
    .replace(/[^\n]+/g, lastState);
