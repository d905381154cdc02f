import type { BrowserContext, Page } from 'playwright-core';

/** Functions that are missing in Safari 15.4, the oldest version that guests may use. */
const NOT_IN_SAFARI_15: Record<string, readonly string[]> = {
  AbortSignal: ['any', 'timeout'],
  Array: ['fromAsync'],
  'Array.prototype': ['toReversed', 'toSorted', 'toSpliced', 'with'],
  'Element.prototype': ['checkVisibility', 'getHTML', 'moveBefore', 'setHTMLUnsafe'],
  'HTMLElement.prototype': ['hidePopover', 'showPopover', 'togglePopover'],
  'HTMLInputElement.prototype': ['showPicker'],
  Intl: ['DurationFormat'],
  'Iterator.prototype': ['filter', 'find', 'forEach', 'map', 'reduce', 'some', 'take', 'toArray'],
  Map: ['groupBy'],
  Object: ['groupBy'],
  Promise: ['try', 'withResolvers'],
  Response: ['json'],
  'Set.prototype': ['difference', 'intersection', 'isSubsetOf', 'union'],
  'String.prototype': ['isWellFormed', 'toWellFormed'],
  URL: ['canParse', 'parse'],
  window: [
    'CompressionStream',
    'OffscreenCanvas',
    'cookieStore',
    'requestIdleCallback',
    'scheduler',
  ],
};

/**
 * Removes all functions that the oldest browser of a guest doesn't have, and the style `field-sizing`. The
 * journey's own scripts run in the same page, and can still use the functions.
 */
export const makeOld = (page: Page) =>
  page.context().addInitScript((taken) => {
    CSS.supports = () => false;
    const style = new CSSStyleSheet();
    style.replaceSync('textarea { field-sizing: fixed !important }');
    document.adoptedStyleSheets = [style];
    type Holder = Record<string, unknown>;
    for (const [path, names] of Object.entries(taken)) {
      const holder = path
        .split('.')
        .reduce<Holder | undefined>((at, name) => at?.[name] as Holder, window as never);
      for (const name of names) {
        const call = holder?.[name];
        if (!holder || call === undefined) continue;
        const get = () => (new Error().stack?.includes('/_expo/static/') ? undefined : call);
        Object.defineProperty(holder, name, { get, configurable: true });
      }
    }
  }, NOT_IN_SAFARI_15);

/** Functions that are missing in Chrome 80, the oldest web view in which phones show conversations. */
const NOT_IN_CHROME_80: Record<string, readonly string[]> = {
  AbortSignal: ['abort', 'any', 'timeout'],
  Array: ['fromAsync'],
  'Array.prototype': [
    'at',
    'findLast',
    'findLastIndex',
    'toReversed',
    'toSorted',
    'toSpliced',
    'with',
  ],
  'Crypto.prototype': ['randomUUID'],
  'Document.prototype': ['replaceChildren'],
  'DocumentFragment.prototype': ['replaceChildren'],
  'Element.prototype': ['checkVisibility', 'getAnimations', 'moveBefore', 'replaceChildren'],
  Intl: ['Segmenter'],
  Object: ['groupBy', 'hasOwn'],
  Promise: ['any', 'try', 'withResolvers'],
  'String.prototype': ['at', 'isWellFormed', 'replaceAll', 'toWellFormed'],
  window: ['Iterator', 'MathMLElement', 'WeakRef', 'scheduler', 'structuredClone'],
};

/** Removes all functions that the web view of an Android phone lacks if it was never updated. */
export const makeWebViewOld = (context: BrowserContext) =>
  context.addInitScript((lacking) => {
    type Holder = Record<string, unknown>;
    for (const [path, names] of Object.entries(lacking)) {
      const holder = path
        .split('.')
        .reduce<Holder>((at, name) => at[name] as Holder, window as never);
      for (const name of names) delete holder[name];
    }
    // Chrome 80 doesn't know the option `signal` of this function.
    const { addEventListener } = EventTarget.prototype;
    EventTarget.prototype.addEventListener = function (type, listener, options) {
      const known = typeof options === 'object' ? { ...options, signal: undefined } : options;
      addEventListener.call(this, type, listener, known);
    };
  }, NOT_IN_CHROME_80);
