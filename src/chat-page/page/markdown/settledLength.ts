import { gluedFenceOpening } from '@/chat-page/page/markdown/codeFences';
import { closesFence, type FenceOpening, parseFenceOpening } from '@/model/text/codeFence';

const LIST_ITEM = /^ {0,3}(?:[-*+]|\d{1,9}[.)])(?:\s|$)/;
/** Matches an empty line, or a line of digits. The next characters may turn it into a list item. */
const UNDECIDED = /^\d*$/;

/**
 * How many characters of a growing markdown text are in blocks that further text will not change. `from`
 * is the previous result: only the text after it is read. A caller draws `text.slice(from, settled)`
 * once, and `text.slice(settled)` again with each change. A block that depends on later ones (a link that
 * is defined further down, a fence that is never closed) is drawn correctly only when the finished text
 * is drawn whole.
 */
export function settledLength(text: string, from = 0): number {
  let settled = from;
  let start = from;
  let fence: FenceOpening | null = null;
  let mathsEnd: string | null = null;
  let inList = false;
  let afterBlock = false;

  for (const line of text.slice(from).split('\n')) {
    if (fence) {
      afterBlock = closesFence(line, fence) && !fence.prefix;
      if (closesFence(line, fence)) fence = null;
    } else if (mathsEnd) {
      if (line.includes(mathsEnd)) mathsEnd = null;
    } else if (!line.trim()) {
      afterBlock = true;
    } else {
      const isItem = LIST_ITEM.test(line);
      const continues = /^\s/.test(line) || (inList && (isItem || UNDECIDED.test(line)));
      if (afterBlock && !continues) {
        settled = start;
        inList = false;
      }
      inList ||= isItem;
      afterBlock = false;
      fence = parseFenceOpening(line) ?? gluedFenceOpening(line);
      mathsEnd = fence ? null : openMathsEnd(line);
    }
    start += line.length + 1;
  }
  return settled;
}

/** The closing delimiter of maths that a line opens and does not close. */
function openMathsEnd(line: string): string | null {
  const prose = line.replace(/`[^`]*`/g, '');
  if (prose.split('$$').length % 2 === 0) return '$$';
  return prose.lastIndexOf('\\[') > prose.lastIndexOf('\\]') ? '\\]' : null;
}
