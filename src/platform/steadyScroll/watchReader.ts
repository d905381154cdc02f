import type { SteadyScrollListener } from './types';

const SCROLLING_KEYS = ['ArrowUp', 'ArrowDown', 'PageUp', 'PageDown', 'Home', 'End', ' '];

/**
 * Reports how the reader scrolls, touches and selects text in the view. The returned function stops this.
 */
export function watchReader(view: HTMLElement, listener: SteadyScrollListener): () => void {
  const ending = new AbortController();
  const { signal } = ending;
  const passively = { signal, passive: true };
  let touches = 0;
  let hasSelection = false;

  /** Reports a touch, which ends with one of the events in `endings`. */
  function reportTouch(target: EventTarget, endings: readonly string[]): void {
    if (touches++ === 0) listener.onTouch(true);
    const once = new AbortController();
    for (const type of endings) {
      target.addEventListener(type, endTouch, { signal: once.signal, capture: true });
    }
    function endTouch(): void {
      once.abort();
      // Reports the end one frame later, because on a busy page the touch's last scroll event comes only
      // then.
      requestAnimationFrame(() => {
        if (--touches === 0 && !signal.aborted) listener.onTouch(false);
      });
    }
  }

  view.addEventListener('wheel', () => listener.onWheelOrKey(), passively);
  // Listens on the document, because keys scroll the element that was clicked last even if it has no focus.
  const pressed = ({ key }: KeyboardEvent) =>
    SCROLLING_KEYS.includes(key) && listener.onWheelOrKey();
  document.addEventListener('keydown', pressed, { signal, capture: true });

  view.addEventListener(
    'touchstart',
    // Listens on the touched element. If this element is removed from the document during the touch, the
    // browser sends the events to this element alone.
    ({ target }) => reportTouch(target ?? view, ['touchend', 'touchcancel']),
    passively,
  );
  // A press with the mouse counts as a touch, also a press on the scroll bar.
  view.addEventListener(
    'pointerdown',
    ({ pointerType, button }) => {
      if (pointerType === 'touch' || button !== 0) return;
      reportTouch(window, ['pointerup', 'pointercancel', 'dragend']);
    },
    { signal, capture: true },
  );

  let anchorId: string | undefined;
  const selectionChanged = () => {
    const selection = getSelection();
    const anchor = selection?.anchorNode;
    const element = anchor instanceof Element ? anchor : anchor?.parentElement;
    const row = view.contains(element ?? null) ? element?.closest('[role=article]') : null;
    if (row?.id !== anchorId) {
      anchorId = row?.id;
      listener.onAnchor(anchorId);
    }
    const ends = selection?.isCollapsed === false ? [anchor, selection.focusNode] : [];
    const isNow = ends.some((end) => end && view.contains(end));
    if (isNow === hasSelection) return;
    hasSelection = isNow;
    listener.onSelect(isNow);
  };
  document.addEventListener('selectionchange', selectionChanged, { signal });
  return () => ending.abort();
}
