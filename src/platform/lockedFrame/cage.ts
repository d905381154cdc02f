/** What a page tells its cage at each start. */
const STARTED = 'cage:started';

/**
 * Runs in the page before its own scripts. Links stay where they are, but for anchors, and what is
 * dropped on the page is not opened. Storage, which a sandbox denies with an error that would end most
 * scripts, lasts as long as the page.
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
 * Holds a page that has scripts, in a sandbox of which its policy refuses every navigation. A
 * browser has no other way to refuse one, and Android's web view asks about no posted form and
 * lets a page go when the app takes a quarter of a second to answer.
 *
 * A refused navigation still ends the page. It is put back without its scripts, so it cannot loop.
 * So is one that keeps reloading itself, which no policy refuses.
 *
 * The page arrives as messages (`cageMessages`), because Android loads no document over some 15 MB.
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

/** The page in pieces; the empty one says that it is whole. */
export function cageMessages(html: string): string[] {
  // Such a frame's document is in standards mode wherever its doctype stands.
  const messages = [prelude];
  for (let at = 0; at < html.length; at += PIECE) messages.push(html.slice(at, at + PIECE));
  return [...messages, ''];
}

/**
 * For a web view: the only addresses that its own document and the caged one have. iOS may write
 * the "#" of such an address as "%23".
 */
export const safeWebViewNavigation = (url: string): boolean =>
  /^(about:(blank|srcdoc)((#|%23).*)?)?$/.test(url);
