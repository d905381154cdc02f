import { closesFence, type FenceOpening, parseFenceOpening } from '@/model/text/codeFence';
import { FULL_WIDTH_PUNCTUATION } from '@/model/text/fullWidthPunctuation';
import { unusedWord } from '@/model/text/unusedWord';

/**
 * Each expression stops where the next markup of the same kind begins. Without this, a long text such as
 * "[[[[…" would take seconds, because it would be searched to its end once for each bracket.
 */
export const INLINE_MARKUP = {
  code: /(?<!`)(`{1,8})(?!`).+?(?<!`)\1(?!`)/g,
  links:
    /!?(?<!\\)\[(?:\\.|[^[\]\\\n]|\[[^[\]\\\n]*\](?!\())*\]\((?:<[^<>\n]+>|(?:(?!\]\()[^)\n])+)\)/g,
  tags: /<[^<>\n]+>/g,
  urls: new RegExp(
    String.raw`\b(?:https?|mailto|tel|data|javascript|vbscript|blob|ftp):[^\s<>()${FULL_WIDTH_PUNCTUATION}]+`,
    'gi',
  ),
};

type InlineMarkup = keyof typeof INLINE_MARKUP;

interface TextRange {
  start: number;
  end: number;
}

export interface MaskedMarkdown {
  /** The text in which each removed part is replaced by a placeholder. */
  masked: string;
  /** Replaces the placeholders by the removed parts, in the whole text or in a piece of it. */
  restore: (text: string) => string;
}

/**
 * Removes code blocks and inline markup from a markdown text, so that a search finds nothing inside of
 * them.
 */
export function maskMarkup(
  text: string,
  inline: readonly InlineMarkup[] = ['code', 'links', 'tags', 'urls'],
): MaskedMarkdown {
  const untouched: string[] = [];
  const mark = unusedWord(text);
  let masked = '';
  let position = 0;
  for (const { start, end } of protectedRanges(text, inline)) {
    // This range lies inside the previous one, such as a link in a code block.
    if (start < position) continue;
    masked += `${text.slice(position, start)}\0VTREF${untouched.length}${mark}\0`;
    untouched.push(text.slice(start, end));
    position = end;
  }
  masked += text.slice(position);
  const references = new RegExp(`\0VTREF(\\d+)${mark}\0`, 'g');
  return {
    masked,
    restore: (piece) =>
      piece.replace(references, (_, index: string) => untouched[Number(index)] ?? ''),
  };
}

function protectedRanges(text: string, inline: readonly InlineMarkup[]): TextRange[] {
  const ranges = fencedCodeBlocks(text);
  for (const kind of inline) {
    for (const match of text.matchAll(INLINE_MARKUP[kind])) {
      ranges.push({ start: match.index, end: match.index + match[0].length });
    }
  }
  return ranges.sort((a, b) => a.start - b.start);
}

/** While an answer arrives, its last code block may not be closed yet. It then ends with the text. */
function fencedCodeBlocks(text: string): TextRange[] {
  const blocks: TextRange[] = [];
  let open: { start: number; fence: FenceOpening } | null = null;
  let start = 0;
  for (const line of text.split('\n')) {
    const end = start + line.length;
    if (open) {
      if (closesFence(line, open.fence)) {
        blocks.push({ start: open.start, end });
        open = null;
      }
    } else {
      const fence = parseFenceOpening(line);
      if (fence && end < text.length) open = { start, fence };
    }
    start = end + 1;
  }
  if (open) blocks.push({ start: open.start, end: text.length });
  return blocks;
}
