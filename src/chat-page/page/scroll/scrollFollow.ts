import { NEAR_BOTTOM_PX } from '@/chat-page/channel';
import { clamp } from '@/chat-page/page/dom';
import { watchTouches } from '@/chat-page/page/input/touches';

/** After the page has scrolled itself, scroll events are its own for this long. */
const OWN_SCROLL_MS = 180;
const GLIDE_MS = 220;
/** A gesture is over when the page has not moved for this long. */
const SETTLE_MS = 160;
const REPORT_MS = 100;
const TAP_SLOP_PX = 4;
const SCROLL_SLOP_PX = 2;

export interface ScrollFollowConfig {
  scrollRoot: HTMLElement;
  container: HTMLElement;
  /** Puts the newest items into the document. */
  ensureBottomWindow: () => void;
  handleHistoryScroll: () => void;
  /** The page has come to rest at a new position. */
  report: () => void;
}

/**
 * Keeps the newest line in view for as long as the reader wants that. Growing content and a
 * changing viewport never end it; only the reader does.
 *
 *   following ──scrolling towards older messages, or pause()──▶ reading
 *   following ◀──a gesture comes to rest near the end, or resume()── reading
 */
export class ScrollFollow {
  private following = true;
  private fingers = 0;
  /** A gesture, or the momentum after it, is moving the page. */
  private userScrolling = false;
  private lastTop = 0;
  private lastBottom = 0;
  private lockedUntil = 0;
  private frame?: number;
  private glide?: { target: () => number; distance: number; began: number };
  private settleTimer?: ReturnType<typeof setTimeout>;
  private reportTimer?: ReturnType<typeof setTimeout>;
  private readonly root: HTMLElement;

  constructor(private readonly config: ScrollFollowConfig) {
    const { scrollRoot, container } = config;
    this.root = scrollRoot;
    watchTouches(scrollRoot, (_, { y }) => this.touched(y));
    scrollRoot.addEventListener('wheel', ({ deltaY }) => this.wheeled(deltaY), { passive: true });
    scrollRoot.addEventListener('scroll', () => this.scrolled(), { passive: true });

    const sizes = new ResizeObserver(this.layoutChanged);
    sizes.observe(scrollRoot);
    sizes.observe(container);
    window.visualViewport?.addEventListener('resize', this.layoutChanged);
  }

  canFollow = (): boolean => this.following && this.fingers === 0 && !this.userScrolling;

  distanceFromBottom = (): number => Math.max(0, this.bottom() - this.root.scrollTop);

  /** Moves the page without that counting as the reader's wish. */
  scrollTo = (top: number): void => {
    this.lockedUntil = performance.now() + OWN_SCROLL_MS;
    this.root.scrollTop = top;
    this.lastTop = this.root.scrollTop;
    this.lastBottom = this.bottom();
  };

  layoutChanged = (): void => {
    if (this.canFollow() && !this.glide) this.jumpToBottom();
  };

  reset(following: boolean): void {
    this.cancelStep();
    clearTimeout(this.settleTimer);
    this.userScrolling = false;
    this.following = following;
    this.report();
  }

  resume(animated: boolean): void {
    this.reset(true);
    this.config.ensureBottomWindow();
    this.travel(this.bottom, animated);
  }

  /** Stops following and goes to an offset, which is asked for anew in every frame. */
  leaveFor(target: () => number, animated: boolean): void {
    this.reset(false);
    this.travel(target, animated);
  }

  private bottom = (): number => Math.max(0, this.root.scrollHeight - this.root.clientHeight);

  private travel(target: () => number, animated: boolean): void {
    if (!animated || matchMedia('(prefers-reduced-motion: reduce)').matches) {
      this.scrollTo(target());
      return;
    }
    // Only the last screenful is glided over: what lies further off is not in the document.
    const screen = this.root.clientHeight;
    const distance = clamp(this.root.scrollTop - target(), -screen, screen);
    this.glide = { target, distance, began: performance.now() };
    this.step();
  }

  private schedule(): void {
    if (this.glide || this.canFollow()) this.frame ??= requestAnimationFrame(this.step);
  }

  private step = (): void => {
    this.frame = undefined;
    if (this.glide) {
      const { target, distance, began } = this.glide;
      const left = 1 - Math.min(1, (performance.now() - began) / GLIDE_MS);
      this.scrollTo(target() + distance * left ** 2);
      if (left > 0) this.schedule();
      else this.glide = undefined;
    }
    this.layoutChanged();
  };

  private cancelStep(): void {
    if (this.frame !== undefined) cancelAnimationFrame(this.frame);
    this.frame = undefined;
    this.glide = undefined;
  }

  private jumpToBottom(): void {
    this.config.ensureBottomWindow();
    this.scrollTo(this.root.scrollHeight);
    this.report();
  }

  private touched(startY: number) {
    // A finger that stops the momentum does not end the gesture: that has yet to come to rest.
    this.fingers += 1;
    this.lastTop = this.root.scrollTop;
    clearTimeout(this.settleTimer);
    this.cancelStep();
    let lastY = startY;
    return {
      move: ({ y }: { y: number }) => {
        if (Math.abs(y - lastY) <= TAP_SLOP_PX) return;
        this.userScrolling = true;
        if (y > lastY) this.following = false;
        lastY = y;
      },
      end: () => {
        this.fingers -= 1;
        if (this.userScrolling) this.settle();
        else this.schedule();
      },
    };
  }

  private wheeled(deltaY: number): void {
    if (!deltaY) return;
    this.cancelStep();
    this.userScrolling = true;
    if (deltaY < 0) this.following = false;
    this.settle();
  }

  private scrolled(): void {
    const moved = this.root.scrollTop - this.lastTop;
    this.lastTop += moved;
    const inGesture =
      (this.fingers > 0 || this.userScrolling) && performance.now() >= this.lockedUntil;
    // A scroll bar, a key or a screen reader makes no gesture, but moves a page of unchanged size.
    const byOtherMeans =
      !this.glide &&
      this.bottom() === this.lastBottom &&
      this.distanceFromBottom() > SCROLL_SLOP_PX;
    this.lastBottom = this.bottom();
    if ((inGesture || byOtherMeans) && Math.abs(moved) > SCROLL_SLOP_PX) {
      this.userScrolling = true;
      if (moved < 0) this.following = false;
    }
    if (this.canFollow()) this.schedule();
    else this.config.handleHistoryScroll();
    if (this.userScrolling && this.fingers === 0) this.settle();
    this.report();
  }

  private settle(): void {
    clearTimeout(this.settleTimer);
    this.settleTimer = setTimeout(() => {
      if (this.fingers > 0) return;
      this.userScrolling = false;
      this.following = this.distanceFromBottom() < NEAR_BOTTOM_PX;
      this.schedule();
    }, SETTLE_MS);
  }

  private report(): void {
    clearTimeout(this.reportTimer);
    this.reportTimer = setTimeout(this.config.report, REPORT_MS);
  }
}
