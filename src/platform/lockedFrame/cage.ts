/**
 * A page with scripts runs inside another document, the _cage_. Each time the page starts, it sends this
 * message to the cage, which counts the starts.
 */
const STARTED = 'cage:started';

/**
 * Runs in the page before its own scripts. Only links to a place in the same page work, and dropped files
 * are not opened. In a sandbox, access to storage throws an error that would stop most scripts, so the page
 * gets a storage that lasts until it closes.
 */
const prelude = `<base href="about:srcdoc"><script>(() => {
  parent.postMessage('${STARTED}', '*');
  addEventListener('click', (event) => {
    const link = event.composedPath().find((node) => node.matches?.('a[href], area[href]'));
    if (link && !link.getAttribute('href').startsWith('#')) event.preventDefault();
  }, true);
  for (const type of ['submit', 'dragover', 'drop'])
    addEventListener(type, (event) => event.preventDefault());
  for (const name of ['localStorage', 'sessionStorage']) {
    const value = Object.create({
      get length() { return Object.keys(this).length; },
      key(index) { return Object.keys(this)[index] ?? null; },
      getItem(key) { return Object.hasOwn(this, key) ? String(this[key]) : null; },
      setItem(key, text) { this[key] = String(text); },
      removeItem(key) { delete this[key]; },
      clear() { for (const key of Object.keys(this)) delete this[key]; },
    });
    Object.defineProperty(window, name, { value });
  }
})();</script>`;

/**
 * The document around a page with scripts. The page runs in a sandboxed iframe, and this document's
 * security policy refuses every navigation. The app itself can't refuse them all: Android's web view
 * doesn't ask the app before it posts a form. Before other navigations it asks, but opens the new page if
 * the app doesn't answer within a quarter of a second.
 *
 * A refused navigation still removes the page. The cage then shows the page again without its scripts. The
 * policy can't prevent a page from reloading itself, so a page that starts six times within ten seconds
 * also loses its scripts.
 *
 * The page arrives as messages (`cageMessages`), because Android loads no document of more than about 15
 * MB. On a phone, these messages have no `source`.
 */
export const CAGE = `<!doctype html>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1, maximum-scale=5">
<meta http-equiv="Content-Security-Policy" content="frame-src 'none'; form-action 'none'">
<style>html, body, iframe { display: block; width: 100%; height: 100%; margin: 0; border: 0 }</style>
<body><script>
  let page = '';
  function show(sandbox) {
    const frame = Object.assign(document.createElement('iframe'), { sandbox, srcdoc: page });
    document.body.replaceChildren(frame);
  }
  onmessage = ({ source, data }) => {
    if (source && source !== parent) return;
    page += data;
    if (data) return;
    onmessage = countStarts;
    document.addEventListener('securitypolicyviolation', () => show(''));
    show('allow-scripts allow-forms');
  };
  let recentStarts = 0;
  function countStarts({ data }) {
    if (data !== '${STARTED}') return;
    setTimeout(() => recentStarts--, 10000);
    if (++recentStarts < 6) return;
    onmessage = null;
    show('');
  }
</script>`;

const PIECE = 512 * 1024;

/** The messages that bring a page into the cage: pieces of its text, and an empty one at the end. */
export function cageMessages(html: string): string[] {
  // The prelude can stand before the page's doctype, because a `srcdoc` document is always in standards
  // mode.
  const messages = [prelude];
  for (let at = 0; at < html.length; at += PIECE) messages.push(html.slice(at, at + PIECE));
  return [...messages, ''];
}

/**
 * Whether a web view may load this address. "about:blank" and "about:srcdoc" are the addresses of the cage
 * and of the page inside. iOS may write the "#" in an address as "%23".
 */
export const safeWebViewNavigation = (url: string): boolean =>
  /^(about:(blank|srcdoc)((#|%23).*)?)?$/.test(url);
