const BLOCKS_A_BUNDLE = 40;
/** A bundle may end only between two of these blocks, where the space between the blocks stays the same. */
const EVENLY_SPACED = 'p, ul, ol, blockquote, .code-block-wrap';

/**
 * A browser visits every block of a text whenever one of them changes. So the earlier blocks of a long
 * text are put into closed boxes (_bundles_), which the browser can skip. A text gets the same bundles
 * whether it is drawn at once or grows. The blocks from `keepFrom` on are not bundled.
 */
export function bundleBlocks(body: Element, keepFrom?: Node): void {
  if (body.childElementCount <= 2 * BLOCKS_A_BUNDLE) return;
  let loose = [...body.children].filter((block) => block.className !== 'md-bundle');

  while (loose.length > 2 * BLOCKS_A_BUNDLE) {
    const cut = loose.findIndex(
      (block, index) =>
        index >= BLOCKS_A_BUNDLE &&
        block.matches(`${EVENLY_SPACED}, h1, h2, h3, h4, h5, h6`) &&
        loose[index - 1]?.matches(EVENLY_SPACED),
    );
    const [first, after] = [loose[0], loose[cut]];
    if (!first || !after || (keepFrom && !precedes(after, keepFrom))) return;

    const bundle = body.ownerDocument.createElement('div');
    bundle.className = 'md-bundle';
    first.before(bundle);
    while (bundle.nextSibling && bundle.nextSibling !== after) bundle.append(bundle.nextSibling);
    loose = loose.slice(cut);
  }
}

const precedes = (a: Node, b: Node): boolean =>
  !!(a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING);
