/**
 * Keeps the keyboard working for scrolling. Keys scroll the element that the reader has pressed or focused
 * last, and nothing if this element was removed. In this case, the view itself gets the focus.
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
    // The view becomes focusable only now. Otherwise every press in the view would focus the view.
    this.view.tabIndex = -1;
    this.view.focus({ preventScroll: true });
    this.view.addEventListener('blur', () => this.view.removeAttribute('tabindex'), { once: true });
  }

  end(): void {
    this.ending.abort();
  }
}
