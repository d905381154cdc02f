import { createFramePage, type FramePage } from './framePage';

/** The app first has more urgent things to do. */
const AFTER_START_MS = 2000;
/**
 * The page that was taken starts first. But a person who is looking for something soon opens another one.
 */
const AFTER_TAKING_MS = 250;

let wanted: (() => string) | null = null;
let ahead: FramePage | null = null;
let timer: ReturnType<typeof setTimeout>;
let corner: ShadowRoot | undefined;

/** The place for the prepared page. It is invisible, and the page is not among the document's frames. */
function preparedPagePlace(): ShadowRoot {
  if (corner) return corner;
  const box = document.createElement('div');
  box.style.cssText = 'position: fixed; inset: 0; visibility: hidden; pointer-events: none';
  document.body.append(box);
  corner = box.attachShadow({ mode: 'closed' });
  return corner;
}

function prepareIn(ms: number): void {
  clearTimeout(timer);
  timer = setTimeout(() => {
    if (!wanted || ahead) return;
    ahead = createFramePage(wanted());
    preparedPagePlace().append(ahead.element);
  }, ms);
}

function discard(): void {
  clearTimeout(timer);
  ahead?.close();
  ahead = null;
}

/**
 * Keeps a page with this document running until it is needed, because a browser takes longer to start a
 * page than to draw a conversation. The returned function ends this. Does nothing in a browser that can't
 * move an iframe without loading it again.
 */
export function preparePage(makeHtml: () => string): () => void {
  if (!('moveBefore' in document)) return () => {};
  discard();
  wanted = makeHtml;
  prepareIn(AFTER_START_MS);
  return () => {
    if (wanted !== makeHtml) return;
    wanted = null;
    discard();
  };
}

/**
 * Call this when a page has crashed or didn't start. The prepared page mostly has the same problem, so it
 * is replaced.
 */
export function replacePageAhead(): void {
  discard();
  prepareIn(AFTER_TAKING_MS);
}

/**
 * Returns the prepared page if it has this document, otherwise a new page that is not in the document yet.
 */
export function takePage(html: string): FramePage {
  if (ahead?.html !== html) return createFramePage(html);
  const page = ahead;
  ahead = null;
  prepareIn(AFTER_TAKING_MS);
  return page;
}
