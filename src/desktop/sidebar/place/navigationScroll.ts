/**
 * Whether the browser, and not the person, has moved the list to its end, because the list has become shorter
 * or the window higher.
 */
export function isDesktopNavigationResizeClamp(
  offset: number,
  savedOffset: number,
  contentHeight: number,
  viewportHeight: number,
): boolean {
  if (![offset, savedOffset, contentHeight, viewportHeight].every(Number.isFinite)) return false;
  if (viewportHeight <= 0) return false;
  const end = Math.max(0, contentHeight - viewportHeight);
  return savedOffset > end + 1 && Math.abs(offset - end) <= 1;
}

/**
 * Decides when the sidebar scrolls to its saved offset: when the lists are loaded and measured, and again
 * after each resize. Until the offset is restored, scroll events are not saved, because the list causes them
 * itself. If the person scrolls, the new offset is saved at once. Calls for another account come from late
 * events and are ignored.
 */
export class DesktopNavigationScrollRestoration {
  private contentMeasured = false;
  private viewportMeasured = false;
  private viewportHeight: number | null = null;
  private restored = false;
  private resizing = false;
  private scrolledByPerson = false;

  constructor(
    private accountId: string,
    private ready: boolean,
  ) {}

  update(accountId: string, ready: boolean): void {
    if (accountId !== this.accountId) {
      this.accountId = accountId;
      this.ready = ready;
      this.contentMeasured = this.viewportMeasured = this.restored = this.resizing = false;
      this.scrolledByPerson = false;
      this.viewportHeight = null;
    } else if (ready !== this.ready) {
      this.ready = ready;
      this.restored = false;
      if (ready) this.contentMeasured = false;
    }
  }

  markContentMeasured(accountId: string): void {
    if (accountId === this.accountId) this.contentMeasured = true;
  }

  markViewportMeasured(accountId: string, height: number): void {
    if (accountId !== this.accountId) return;
    this.viewportMeasured = true;
    if (!Number.isFinite(height) || height <= 0) return;
    if (this.viewportHeight !== null && Math.abs(height - this.viewportHeight) >= 1) {
      this.restored = false;
    }
    this.viewportHeight = height;
  }

  /** Returns the saved offset once when it has to be restored, and otherwise null. */
  takeOffset(accountId: string, savedOffset: number): number | null {
    const isDue =
      accountId === this.accountId &&
      this.ready &&
      !this.resizing &&
      !this.restored &&
      this.contentMeasured &&
      this.viewportMeasured;
    if (!isDue) return null;
    this.restored = true;
    this.scrolledByPerson = false;
    return savedOffset;
  }

  markPersonScrolled(accountId: string): void {
    if (accountId === this.accountId) this.scrolledByPerson = true;
  }

  acceptsScroll = (accountId: string): boolean =>
    accountId === this.accountId && (this.restored || this.scrolledByPerson) && !this.resizing;

  beginViewportResize(accountId: string): void {
    if (accountId !== this.accountId) return;
    this.resizing = true;
    this.restored = false;
  }

  endViewportResize(accountId: string): void {
    if (accountId === this.accountId) this.resizing = false;
  }
}
