import type { Foreign } from './realm';
import type { ShadowNode } from './shadowTree';

const WIDE =
  /[\u1100-\u11ff\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60\uffe0-\uffe6\u{1f300}-\u{1faff}]/u;
const PIECES = /\n|[^\S\n]+|[\u2e80-\uffff]|[^\s\u2e80-\uffff]+/gu;

/**
 * The width of a character, divided by the font's size. The phones' fonts aren't available here, so this is
 * an estimate. Lines break in about the same places.
 */
function widthOf(character: string): number {
  if (WIDE.test(character)) return 1;
  if (/[ilj.,:;'|!()[\] ]/.test(character)) return 0.29;
  if (/[mwMW@%]/.test(character)) return 0.86;
  return /[A-Z]/.test(character) ? 0.65 : 0.54;
}

interface Style {
  fontSize: number;
  lineHeight?: number;
}

const styleOf = ({ props }: ShadowNode, outer: Style): Style => ({
  fontSize: props.fontSize ?? outer.fontSize,
  lineHeight: props.lineHeight ?? outer.lineHeight,
});

/** The parts between which a line may break: words, single characters, and views inside the text. */
function* pieces(
  node: ShadowNode,
  outer: Style,
): Generator<{ width: number; height: number; text: string }> {
  const style = styleOf(node, outer);
  const height = style.lineHeight ?? style.fontSize * 1.2;
  for (const child of node.children) {
    if (child.view === 'RCTRawText') {
      for (const [text] of `${child.props.text ?? ''}`.matchAll(PIECES)) {
        const width = [...text].reduce((sum, each) => sum + widthOf(each), 0) * style.fontSize;
        yield { width, height, text };
      }
    } else if (child.view === 'RCTVirtualText') {
      yield* pieces(child, style);
    } else {
      const size = (value: Foreign) => (typeof value === 'number' ? value : 20);
      yield { width: size(child.props.width), height: size(child.props.height), text: '\ufffc' };
    }
  }
}

/** The size of a text in lines of this maximum width. */
export function textSize(node: ShadowNode, max: number): { width: number; height: number } {
  const outer = styleOf(node, { fontSize: 14 });
  const lines: number[] = [];
  let widest = 0;
  let width = 0;
  let height = 0;
  const end = () => {
    lines.push(height || (outer.lineHeight ?? outer.fontSize * 1.2));
    widest = Math.max(widest, width);
    width = 0;
    height = 0;
  };
  for (const piece of pieces(node, outer)) {
    if (piece.text === '\n') {
      end();
      continue;
    }
    if (width > 0 && width + piece.width > max && piece.text.trim()) end();
    height = Math.max(height, piece.height);
    width += piece.width;
    // A word that is longer than a line continues in the next one.
    while (width > max && max > 0) {
      const rest = width - max;
      width = max;
      end();
      width = rest;
      height = piece.height;
    }
  }
  if (width > 0 || lines.length === 0) end();
  const limit = node.props.numberOfLines > 0 ? node.props.numberOfLines : lines.length;
  return {
    width: Math.min(max, Math.ceil(widest)),
    height: lines.slice(0, limit).reduce((sum, line) => sum + line, 0),
  };
}
