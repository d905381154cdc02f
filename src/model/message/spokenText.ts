import { cleanPreviewDisplayText } from '@/model/message/messagePreview';
import { cutText } from '@/model/text/cutText';

/** A screen reader can't pause an announcement and continue it later, so announcements are kept short. */
const SPOKEN_LENGTH = 300;

/** Lines without words: the fences of a code block, and the line below the head of a table. */
const FRAME_LINE = /^[ \t>]*(?:`{3}|~{3})|^[ \t>|:]*-[-:| \t]*$/;

/**
 * Removes the syntax of tables and code blocks from a line. The cells of a table are joined with commas.
 */
function withoutFrame(line: string): string {
  if (FRAME_LINE.test(line)) return '';
  if (!/^\s*\|/.test(line)) return line;
  const cells = line.split('|').map((cell) => cell.trim());
  return cells.filter(Boolean).join(', ');
}

/** The beginning of a text, for a screen reader's announcement. */
export const spokenStart = (text: string): string =>
  text.length > SPOKEN_LENGTH ? `${cutText(text, SPOKEN_LENGTH)}…` : text;

/** Like `spokenStart`, for a message in markdown. The markdown syntax is left out. */
export const spokenText = (markdown: string): string =>
  spokenStart(cleanPreviewDisplayText(markdown.split('\n').map(withoutFrame).join('\n')));
