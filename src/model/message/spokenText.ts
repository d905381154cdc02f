import { cleanPreviewDisplayText } from '@/model/message/messagePreview';
import { cutText } from '@/model/text/cutText';

/** A screen reader can't pause an announcement and continue it later, so announcements are kept short. */
const SPOKEN_LENGTH = 300;

/** Lines without words: the fences of a code block, and the line below the head of a table. */
const IS_FRAME = /^[ \t>]*(?:`{3}|~{3})|^[ \t>|:]*-[-:| \t]*$/;

/** Turns the row of a table into its cells, with commas between them. */
function withoutFrame(line: string): string {
  if (IS_FRAME.test(line)) return '';
  if (!/^\s*\|/.test(line)) return line;
  const cells = line.split('|').map((cell) => cell.trim());
  return cells.filter(Boolean).join(', ');
}

/** The beginning of a text, for a screen reader's announcement. The whole text is on the screen. */
export const spokenStart = (text: string): string =>
  text.length > SPOKEN_LENGTH ? `${cutText(text, SPOKEN_LENGTH)}…` : text;

/** The same for a message in markdown, without its marks. */
export const spokenText = (markdown: string): string =>
  spokenStart(cleanPreviewDisplayText(markdown.split('\n').map(withoutFrame).join('\n')));
