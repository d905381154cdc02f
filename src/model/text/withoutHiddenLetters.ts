/**
 * The letters U+E0000 to U+E007F, which no font draws. The group matches the flags of England, Scotland and Wales, whose
 * names ("gbeng", "gbsct", "gbwls") are spelled in these letters.
 */
const HIDDEN_LETTERS =
  /(\u{1F3F4}\u{E0067}\u{E0062}[\u{E0061}-\u{E007A}]{3}\u{E007F})|[\u{E0000}-\u{E007F}]/gu;

/**
 * Removes letters that a person can't see, but an agent can read. A text that was copied from a web page may hide orders
 * to the agent in them. Flags stay.
 */
export const withoutHiddenLetters = (text: string): string => text.replace(HIDDEN_LETTERS, '$1');
