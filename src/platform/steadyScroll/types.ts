import type { ReactNode, Ref } from 'react';

/** All in pixels. */
export interface ScrollPosition {
  /** The height of the content below the view. */
  fromEnd: number;
  /** The height of the content above the view. */
  fromStart: number;
  viewHeight: number;
}

/** The reader's actions are recognised by their input, and not by the view's new position. */
export interface SteadyScrollListener {
  /** The view has another position. If the reader has not scrolled, the view has moved by itself. */
  onScroll(position: ScrollPosition, byReader: boolean): void;
  /** The view or its content has another size. A browser has not painted it yet. */
  onResize(position: ScrollPosition): void;
  /** A wheel or a key is about to move the view. */
  onReach(): void;
  /** A finger or a pressed pointer is on the view, or has left it. */
  onTouch(rests: boolean): void;
  /** The reader has selected text in the view, or the text is no longer selected. */
  onSelect(selected: boolean): void;
  /** The cursor or the start of the selection is now in the child with this id, or in none. */
  onAnchor(id: string | undefined): void;
  /** The reader is copying selected text that goes on beyond the first or the last child. */
  onCopyBeyond(): void;
}

/**
 * A scrolling view that keeps in place what is being read: when something above the topmost visible child
 * is added, removed or resized, that child doesn't move.
 */
export interface SteadyScrollProps {
  /** Shown above the children. It is not kept in place. */
  header: ReactNode;
  /** Each child has the role "article", an id, and a key that never changes. */
  children: ReactNode;
  footer: ReactNode;
  /** The view opens this many pixels above its end. */
  opensAt: number;
  listener: SteadyScrollListener;
  /** The reader has begun to scroll with a finger. */
  onDrag?(): void;
  ref?: Ref<SteadyScrollHandle>;
  testID?: string;
}

export interface SteadyScrollHandle {
  toEnd(options: { animated: boolean }): void;
}
