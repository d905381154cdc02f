import type { ReactNode, Ref } from 'react';

/** All in pixels. */
export interface ScrollPosition {
  /** Below the view. */
  fromEnd: number;
  /** Above the view. */
  fromStart: number;
  viewHeight: number;
}

/** Told apart by what the reader does, not by where the view stands afterwards. */
export interface SteadyScrollListener {
  /** The view stands elsewhere. If not the reader, the view has moved itself. */
  onScroll(position: ScrollPosition, byReader: boolean): void;
  /** The view or what is in it has another size. A browser has not painted it yet. */
  onResize(position: ScrollPosition): void;
  /** A wheel or a key is about to move the view. */
  onReach(): void;
  /** A finger or a pressed pointer is on the view, or has left it. */
  onTouch(rests: boolean): void;
  /** The reader has marked text in the view, or it is marked no longer. */
  onSelect(selected: boolean): void;
  /** The child with this id has the cursor, or the beginning of what is marked; or none has. */
  onAnchor(id: string | undefined): void;
  /** Marked text is about to be copied that goes on beyond the first or the last child. */
  onCopyBeyond(): void;
}

/**
 * A view that scrolls, and in which nothing moves what is being read: whatever comes, goes or grows
 * above the topmost child in sight, that child stays where it is.
 */
export interface SteadyScrollProps {
  /** Above the children, and never held in place itself. */
  header: ReactNode;
  /** Each an article of its own, with an id and a key that stays. */
  children: ReactNode;
  footer: ReactNode;
  /** Where the view opens: so many pixels above its end. */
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
