import { cleanPreviewDisplayText } from '@/model/message/messagePreview';
import { cutText } from '@/model/text/cutText';

/** An announcement can't be paused and continued later. */
const SPOKEN_LENGTH = 300;

/** The fences of a block of code, and the rule below the head of a table. */
const IS_FRAME = /^[ \t>]*(?:`{3}|~{3})|^[ \t>|:]*-[-:| \t]*$/;

/** A row of a table is heard as its cells. */
function withoutFrame(line: string): string {
  if (IS_FRAME.test(line)) return '';
  if (!/^\s*\|/.test(line)) return line;
  const cells = line.split('|').map((cell) => cell.trim());
  return cells.filter(Boolean).join(', ');
}

/** As much of a text as a screen reader announces. The rest is read where it stands. */
export const spokenStart = (text: string): string =>
  text.length > SPOKEN_LENGTH ? `${cutText(text, SPOKEN_LENGTH)}…` : text;

/** The same of a message, without the marks of markdown. */
export const spokenText = (markdown: string): string =>
  spokenStart(cleanPreviewDisplayText(markdown.split('\n').map(withoutFrame).join('\n')));
