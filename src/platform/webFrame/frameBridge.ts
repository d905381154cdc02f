/** What the app and the bridge inside a browser's frame say to each other. */
export type ToFrame =
  { text: string } | { script: string } | { url: string; picture?: Blob } | { areYouThere: true };
export type FromFrame =
  | { text: string }
  | { wantedUrl: string }
  /** Files are dragged over the page. */
  | { dragged: true }
  | { here: true }
  | { leaving: true };

/**
 * Gives the page the same way out as a web view's. It talks through a port, which belongs to this
 * one document: whatever else got into the frame would hear nothing and could say nothing.
 *
 * A sandboxed page may not load the app's blob addresses, and trying leaves an error on the console.
 * The page gets others in their place, which fail in silence. For each the bridge asks the app for
 * the blob itself; the page sees a failure only when that fails too.
 */
const bridge = `<script>(() => {
  const { port1: app, port2 } = new MessageChannel();
  const lent = new Map();
  const promised = 'data:image/blob,';
  parent.postMessage('frame', '*', [port2]);
  window.ReactNativeWebView = { postMessage: (text) => app.postMessage({ text: String(text) }) };

  // The text is JSON, where a message that quotes such a member has a backslash before each mark.
  const loadable = (text) =>
    text.replace(
      /("preview(?:Data|Url)":")(blob:http[^"]*)/g,
      (_, key, url) => key + (lent.get(url) ?? promised + url),
    );
  const show = (url) => {
    for (const image of document.images)
      if (image.src === promised + url) image.src = lent.get(url);
  };
  app.onmessage = ({ data }) => {
    if ('script' in data) (0, eval)(data.script);
    else if ('areYouThere' in data) app.postMessage({ here: true });
    else if ('text' in data) dispatchEvent(new MessageEvent('message', { data: loadable(data.text) }));
    else {
      lent.set(data.url, URL.createObjectURL(data.picture ?? new Blob()));
      show(data.url);
    }
  };
  addEventListener('error', (event) => {
    const { src } = event.target;
    if (!src?.startsWith(promised)) return;
    event.stopImmediatePropagation();
    const url = src.slice(promised.length);
    if (lent.has(url)) show(url);
    else app.postMessage({ wantedUrl: url });
  }, true);

  addEventListener('click', (event) => {
    if (event.target.closest?.('a[href]')) event.preventDefault();
  }, true);
  // Until the app has it, the browser would open in place of the page what is dropped here.
  addEventListener('dragover', (event) => {
    event.preventDefault();
    if (event.dataTransfer.types.includes('Files')) app.postMessage({ dragged: true });
  });
  addEventListener('drop', (event) => event.preventDefault());
  addEventListener('pagehide', () => app.postMessage({ leaving: true }));
})();</script>`;

export function withBridge(html: string): string {
  const head = /<head[^>]*>/i.exec(html);
  if (!head) return bridge + html;
  const end = head.index + head[0].length;
  return html.slice(0, end) + bridge + html.slice(end);
}
