import { createFramePage, type FramePage } from './framePage';

/** The app has more urgent things to do when it starts. */
const AFTER_START_MS = 2000;
/** The page that was taken comes first, but whoever looks for something soon opens the next. */
const AFTER_TAKING_MS = 250;

let wanted: (() => string) | null = null;
let ahead: FramePage | null = null;
let timer: ReturnType<typeof setTimeout>;
let corner: ShadowRoot | undefined;

/** Out of sight, and not among the frames of the document. */
function waitingCorner(): ShadowRoot {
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
    waitingCorner().append(ahead.element);
  }, ms);
}

function discard(): void {
  clearTimeout(timer);
  ahead?.close();
  ahead = null;
}

/**
 * Keeps a page with this document running, until the returned function is called: to start one takes
 * a browser longer than to draw a conversation. One that cannot move a frame without loading it anew
 * goes without.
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

/** A page has died or never started, and as a rule the one that runs ahead shares its trouble. */
export function replacePageAhead(): void {
  discard();
  prepareIn(AFTER_TAKING_MS);
}

/** The page that runs ahead, if it has this document; otherwise a new one, which is in no frame yet. */
export function takePage(html: string): FramePage {
  if (ahead?.html !== html) return createFramePage(html);
  const page = ahead;
  ahead = null;
  prepareIn(AFTER_TAKING_MS);
  return page;
}
