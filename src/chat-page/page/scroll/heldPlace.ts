/** What is made of smaller things that may change one by one. */
const MADE_OF_BLOCKS = 'div, details, blockquote, ul, ol';
/** Stand for what is not drawn, float above the text, or move with it. */
const NO_LANDMARK = '.chat-virtual-spacer, .msg-copy-btn, span';
/** The fold's own title stays in sight. */
const FOLDED = 'details:not([open]) > :not(summary)';

/**
 * What the reader has in sight, by where it lies in the content. Unlike an offset this tells how far
 * a change elsewhere has pushed it, whether or not the reader has scrolled since.
 */
export class HeldPlace {
  private landmarks: { element: Element; offset: number }[] = [];
  /** What the reader last opened, closed or selected counts before all else while it is in sight. */
  private chosen?: Element;

  constructor(private readonly root: HTMLElement) {}

  take(chosen: Node | null | undefined = this.chosen): void {
    const { top, bottom } = this.root.getBoundingClientRect();
    const seen = inSight(this.root, top, bottom);
    this.chosen = chosen ? seen.find((element) => element.contains(chosen)) : undefined;
    // The first line may be half above the screen, and what is above it is not being read.
    const isCut = (element: Element) => element.getBoundingClientRect().top < top;
    const [whole, cut] = [seen.filter((it) => !isCut(it)), seen.filter(isCut)];
    this.landmarks = [this.chosen, ...whole, ...cut].flatMap((element) =>
      element ? { element, offset: this.offsetOf(element) } : [],
    );
  }

  forget(): void {
    this.landmarks = [];
  }

  /** How far it has been pushed down since, or nothing when none of it is shown any more. */
  shift(): number | undefined {
    const left = this.landmarks.find(({ element }) => element.isConnected && !isFolded(element));
    return left && this.offsetOf(left.element) - left.offset;
  }

  private offsetOf(element: Element): number {
    const top = element.getBoundingClientRect().top - this.root.getBoundingClientRect().top;
    return top + this.root.scrollTop;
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
