/**
 * The keys scroll what the reader has pressed or focused last. Once that has left the document they
 * would scroll nothing, so the view itself takes them over.
 */
export class KeyboardHolder {
  private readonly ending = new AbortController();
  /** In the view, or null. */
  private last: Node | null = null;

  constructor(private readonly view: HTMLElement) {
    for (const way of ['mousedown', 'focusin']) {
      document.addEventListener(
        way,
        ({ target }) => {
          this.last = target instanceof Node && view.contains(target) ? target : null;
        },
        { capture: true, signal: this.ending.signal },
      );
    }
  }

  /** To be called after each drawing. */
  keep(): void {
    if (!this.last || this.last.isConnected || document.activeElement !== document.body) return;
    // Only now: a view that can always be focused would take the focus at every press.
    this.view.tabIndex = -1;
    this.view.focus({ preventScroll: true });
    this.view.addEventListener('blur', () => this.view.removeAttribute('tabindex'), { once: true });
  }

  end(): void {
    this.ending.abort();
  }
}
