/** The children of these elements may change one by one, so the children are the landmarks. */
const MADE_OF_BLOCKS = 'div, details, blockquote, ul, ol';
/** These can't be landmarks: spacers, a button that floats above the text, and parts of a line. */
const NO_LANDMARK = '.chat-virtual-spacer, .msg-copy-btn, span';
/** The content of a closed fold, without its title. */
const FOLDED = 'details:not([open]) > :not(summary)';

interface Landmark {
  element: Element;
  /** Which point of the element has to stay in its place: 0 is its top edge, 1 its bottom edge. */
  part: number;
  /** Where this point is in the content, in pixels from the top. */
  offset: number;
}

/**
 * Remembers where the elements on the screen (the _landmarks_) are in the content. After a change
 * elsewhere, `shift` returns how far the change has pushed them, whether or not the reader has scrolled
 * since.
 */
export class Landmarks {
  private landmarks: Landmark[] = [];
  /**
   * The element that the reader last opened, closed or selected. It is the first landmark while it is
   * in sight.
   */
  private chosen?: Element;
  /**
   * The element at the top of the screen. If the width changes, all lines break anew, and this element is
   * the landmark.
   */
  private firstLine?: Landmark;
  private width = 0;

  constructor(private readonly root: HTMLElement) {}

  remember(chosen: Node | null | undefined = this.chosen): void {
    const { top, bottom } = this.root.getBoundingClientRect();
    const seen = inSight(this.root, top, bottom);
    this.chosen = chosen ? seen.find((element) => element.contains(chosen)) : undefined;
    // Elements that begin above the screen come last, since nobody is reading their first lines.
    const isCut = (element: Element) => element.getBoundingClientRect().top < top;
    const [whole, cut] = [seen.filter((it) => !isCut(it)), seen.filter(isCut)];
    this.landmarks = [this.chosen, ...whole, ...cut].flatMap((element) =>
      element ? this.landmarkAt(element) : [],
    );
    const box = seen[0]?.getBoundingClientRect();
    this.firstLine = seen[0] && box && this.landmarkAt(seen[0], (top - box.top) / box.height);
    this.width = this.root.clientWidth;
  }

  forget(): void {
    this.landmarks = [];
    this.firstLine = undefined;
  }

  /**
   * How far the landmarks were pushed down since `remember`. Undefined if none of them is shown any more.
   */
  shift(): number | undefined {
    const hasNewWidth = this.root.clientWidth !== this.width;
    const landmarks =
      hasNewWidth && this.firstLine ? [this.firstLine, ...this.landmarks] : this.landmarks;
    const left = landmarks.find(({ element }) => element.isConnected && !isFolded(element));
    return left && this.offsetOf(left.element, left.part) - left.offset;
  }

  private landmarkAt(element: Element, above = 0): Landmark {
    const part = Math.max(0, above);
    return { element, part, offset: this.offsetOf(element, part) };
  }

  private offsetOf(element: Element, part: number): number {
    const { top, height } = element.getBoundingClientRect();
    return top + part * height - this.root.getBoundingClientRect().top + this.root.scrollTop;
  }
}

export const isFolded = (element: Element): boolean => !!element.closest(FOLDED);

function inSight(parent: Element, top: number, bottom: number): Element[] {
  const found: Element[] = [];
  for (const child of parent.children) {
    if (child.matches(`${NO_LANDMARK}, ${FOLDED}`)) continue;
    const box = child.getBoundingClientRect();
    if (box.top >= bottom) break;
    if (box.bottom <= top || box.height === 0) continue;
    const parts = child.matches(MADE_OF_BLOCKS) ? inSight(child, top, bottom) : [];
    found.push(...(parts.length > 0 ? parts : [child]));
  }
  return found;
}
