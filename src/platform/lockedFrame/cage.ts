/**
 * A page with scripts runs inside another document, the _cage_. Each time the page starts, it sends this
 * message to the cage, which counts the starts.
 */
const STARTED = 'cage:started';
/** The page sends this text with its scroll position to the cage, which tells the next version of the page. */
const SCROLLED = 'cage:scrolled:';

/**
 * Runs in the page before its own scripts. Only links to a place in the same page work, and dropped files
 * are not opened. In a sandbox, access to storage throws an error that would stop most scripts, so the page
 * gets a storage that lasts until it closes.
 *
 * The frame's name is the scroll position of the page's earlier version. While the page grows, it is scrolled there,
 * until the person or the page scrolls elsewhere, or until the person presses something: what the press opens must not
 * be scrolled away.
 */
const prelude = `<base href="about:srcdoc"><script>(() => {
  parent.postMessage('${STARTED}', '*');
  const [left, top] = name.split(',');
  name = '';
  const position = () => scrollX + ',' + scrollY;
  let reached = position();
  const growth = new ResizeObserver(() => {
    if (position() !== reached) return growth.disconnect();
    scrollTo({ left, top, behavior: 'instant' });
    reached = position();
  });
  addEventListener('DOMContentLoaded', () => growth.observe(document.body));
  addEventListener('scroll', () => parent.postMessage('${SCROLLED}' + position(), '*'));
  addEventListener('click', (event) => {
    growth.disconnect();
    const link = event.composedPath().find((node) => node.matches?.('a[href], area[href]'));
    if (link && !link.getAttribute('href').startsWith('#')) event.preventDefault();
  }, true);
  for (const type of ['submit', 'dragover', 'drop'])
    addEventListener(type, (event) => event.preventDefault());
  for (const name of ['localStorage', 'sessionStorage']) {
    const value = Object.create({
      get length() { return Object.keys(this).length; },
      key(index) { return Object.keys(this)[index] ?? null; },
      getItem(key) { return Object.keys(this).includes(key) ? String(this[key]) : null; },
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
 * MB. A new version of the page arrives in the same way.
 */
export const CAGE = `<!doctype html>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1, maximum-scale=5">
<meta http-equiv="Content-Security-Policy" content="frame-src 'none'; form-action 'none'">
<style>html, body, iframe { display: block; width: 100%; height: 100%; margin: 0; border: 0 }</style>
<body><script>
  let page = '';
  let arriving = '';
  let scrolledTo = '0,0';
  let recentStarts = [];
  let frame;
  function show(sandbox) {
    if (frame) frame.remove();
    frame = document.createElement('iframe');
    document.body.append(Object.assign(frame, { sandbox, srcdoc: page, name: scrolledTo }));
  }
  function receive(piece) {
    arriving += piece;
    if (piece) return;
    page = arriving;
    arriving = '';
    recentStarts = [];
    show('allow-scripts allow-forms');
  }
  function countStart() {
    const now = performance.now();
    recentStarts = [...recentStarts.filter((at) => now - at < 10000), now];
    if (recentStarts.length >= 6) show('');
  }
  document.addEventListener('securitypolicyviolation', () => show(''));
  onmessage = ({ source, data }) => {
    // Only the app's messages come from the parent. On a phone, this is the cage's own window.
    if (source === parent) receive(data);
    else if (data === '${STARTED}') countStart();
    else if (String(data).startsWith('${SCROLLED}')) scrolledTo = data.slice(${SCROLLED.length});
  };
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
