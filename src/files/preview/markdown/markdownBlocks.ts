import type { MarkedToken, Token } from 'marked';
import { BoundedLexer } from '@/chat-page/page/markdown/markdownLexer';
import { drawnPieces } from '@/files/preview/textPieces';

/** Parsing a longer document would freeze the app. */
const LONGEST_DOCUMENT = 512 * 1024;
const MOST_ITEMS = 20;
const MOST_ROWS = 50;
/**
 * The size of a block is measured in characters. A table's cell counts as this many more than its text has.
 */
const CELL = 24;
const HEAVIEST_TEXT = 8000;
const HEAVIEST_PART = 50_000;

export const drawnTokens = (tokens: readonly Token[]) =>
  (tokens as MarkedToken[]).filter(({ type }) => !['space', 'def', 'checkbox'].includes(type));

function runsOf<Item>(items: readonly Item[], most: number): Item[][] {
  const count = Math.max(1, Math.ceil(items.length / most));
  return Array.from({ length: count }, (_, run) => items.slice(run * most, (run + 1) * most));
}

/** Divides a long list, table or text into several blocks, because a block is always drawn as a whole. */
function inParts(block: MarkedToken): MarkedToken[] {
  switch (block.type) {
    case 'list':
      return runsOf(block.items, MOST_ITEMS).map((items, run) => ({
        ...block,
        items,
        start: Number(block.start) + run * MOST_ITEMS,
      }));
    case 'table':
      return runsOf(block.rows, MOST_ROWS).map((rows) => ({ ...block, rows }));
    case 'code':
    case 'html':
      return drawnPieces(block.text).map((text) => ({ ...block, text }));
    default:
      return [block];
  }
}

function isTooHeavy(part: MarkedToken): boolean {
  const sum = (weights: number[]) => weights.reduce((all, weight) => all + weight, 0);
  switch (part.type) {
    case 'code':
    case 'html':
      return false;
    case 'list':
      return sum(part.items.map(({ raw }) => raw.length)) > HEAVIEST_PART;
    case 'table': {
      const cells = [part.header, ...part.rows].flat();
      return sum(cells.map(({ text }) => CELL + text.length)) > HEAVIEST_PART;
    }
    default:
      return part.raw.length > (part.type === 'blockquote' ? HEAVIEST_PART : HEAVIEST_TEXT);
  }
}

/**
 * The parts in which a block is drawn. If a part is still too large to be drawn at once, the block's
 * source is shown instead, in smaller pieces.
 */
function drawable(block: MarkedToken): MarkedToken[] {
  const parts = inParts(block);
  if (!parts.some(isTooHeavy)) return parts;
  return inParts({ type: 'html', block: true, pre: false, raw: block.raw, text: block.raw });
}

/** Undefined if the document is too long to be parsed. Its source is shown then. */
export function markdownBlocks(content: string): MarkedToken[] | undefined {
  if (content.length > LONGEST_DOCUMENT) return undefined;
  const tokens = new BoundedLexer(false).lex(content.replace(/^\ufeff/, ''));
  return drawnTokens(tokens).flatMap(drawable);
}

export function linkKind(href: string): 'anchor' | 'outside' | 'resource' {
  if (href.startsWith('#')) return 'anchor';
  return /^(https?|mailto|tel):/i.test(href) ? 'outside' : 'resource';
}
