import { cutMiddle } from './cutMiddle';
import { textColumns } from './textColumns';

/** About two lines of an alert on a phone. */
const LONGEST_NAME = 52;

/**
 * The text of a question. Its first line is the name of what the question is about. A question can stay open while a
 * notification opens another screen behind it, so the person must understand the question without that screen.
 */
export function nameFirst(name: string, text = ''): string {
  const line = name.trim().replace(/\s+/g, ' ');
  const shown = cutMiddle(line, (candidate) => textColumns(candidate) <= LONGEST_NAME);
  // The empty line keeps a name such as "Fix the login" apart from the sentence below it.
  return [shown, text].filter(Boolean).join('\n\n');
}
