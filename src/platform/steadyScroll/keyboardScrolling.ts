/**
 * Lets the reader go on scrolling with the keyboard after a row was removed. Keys scroll the view around
 * the element that was pressed or focused last. If this element is gone, the view itself gets the focus.
 */
export class KeyboardScrolling {
  private readonly ending = new AbortController();
  /** The element that was pressed or focused last, if it is in the view. */
  private last: Node | null = null;

  constructor(private readonly view: HTMLElement) {
    for (const eventType of ['mousedown', 'focusin']) {
      document.addEventListener(
        eventType,
        ({ target }) => {
          this.last = target instanceof Node && view.contains(target) ? target : null;
        },
        { capture: true, signal: this.ending.signal },
      );
    }
  }

  /** Call this after each render. */
  keep(): void {
    if (!this.last || this.last.isConnected || document.activeElement !== document.body) return;
    // The view becomes focusable only now, because a press in a focusable view would always focus the view.
    this.view.tabIndex = -1;
    this.view.focus({ preventScroll: true });
    this.view.addEventListener('blur', () => this.view.removeAttribute('tabindex'), { once: true });
  }

  end(): void {
    this.ending.abort();
  }
}
