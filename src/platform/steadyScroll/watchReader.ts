import type { SteadyScrollListener } from './types';

const SCROLLING_KEYS = ['ArrowUp', 'ArrowDown', 'PageUp', 'PageDown', 'Home', 'End', ' '];

/** Tells what the reader does to a scrolled element. Gives the function that ends it. */
export function watchReader(view: HTMLElement, listener: SteadyScrollListener): () => void {
  const ending = new AbortController();
  const { signal } = ending;
  const passively = { signal, passive: true };
  let hands = 0;
  let isMarked = false;

  function take(): void {
    if (hands++ === 0) listener.onTouch(true);
  }
  /** On a busy page, what the hand has scrolled is told only with the next frame. */
  function leave(): void {
    requestAnimationFrame(() => {
      if (--hands === 0 && !signal.aborted) listener.onTouch(false);
    });
  }

  view.addEventListener('wheel', () => listener.onReach(), passively);
  // What was clicked last is what the keys scroll, though it has no focus.
  const pressed = ({ key }: KeyboardEvent) => SCROLLING_KEYS.includes(key) && listener.onReach();
  document.addEventListener('keydown', pressed, { signal, capture: true });

  view.addEventListener('touchstart', touched, passively);
  function touched({ target }: TouchEvent): void {
    take();
    const once = new AbortController();
    // The row under the finger may leave the document, and its events then reach nobody else.
    for (const end of ['touchend', 'touchcancel']) {
      target?.addEventListener(end, left, { signal: once.signal });
    }
    function left(): void {
      once.abort();
      leave();
    }
  }

  // Also on the scroll bar.
  view.addEventListener(
    'pointerdown',
    ({ pointerType, button }) => {
      if (pointerType === 'touch' || button !== 0) return;
      take();
      const once = new AbortController();
      for (const end of ['pointerup', 'pointercancel', 'dragend']) {
        window.addEventListener(
          end,
          () => {
            once.abort();
            leave();
          },
          { signal: AbortSignal.any([signal, once.signal]), capture: true },
        );
      }
    },
    { signal, capture: true },
  );

  let anchorId: string | undefined;
  const marked = () => {
    const selection = getSelection();
    const anchor = selection?.anchorNode;
    const element = anchor instanceof Element ? anchor : anchor?.parentElement;
    const row = view.contains(element ?? null) ? element?.closest('[role=article]') : null;
    if (row?.id !== anchorId) {
      anchorId = row?.id;
      listener.onAnchor(anchorId);
    }
    const isNow = !!selection && !selection.isCollapsed && view.contains(selection.anchorNode);
    if (isNow === isMarked) return;
    isMarked = isNow;
    listener.onSelect(isNow);
  };
  document.addEventListener('selectionchange', marked, { signal });
  return () => ending.abort();
}
