/** One of the app's blobs, with its address there. */
export interface Picture {
  url: string;
  blob: Blob;
}

/** What the app and the bridge inside a browser's frame say to each other. */
export type ToFrame =
  { text: string; pictures: Picture[] } | { script: string } | { areYouThere: true };
export type FromFrame =
  | { text: string }
  /** Files are dragged over the page. */
  | { dragged: true }
  | { here: true }
  | { leaving: true };

// The text is JSON, where a message that quotes such a member has a backslash before each mark.
const PREVIEW = /("preview(?:Data|Url)":")(blob:http[^"]*)/g;

/** The addresses of the app's pictures that a text for the page names. */
export const picturesIn = (text: string): string[] => [
  ...new Set([...text.matchAll(PREVIEW)].map(([, , url = '']) => url)),
];

/**
 * Gives the page the same way out as a web view's. It talks through a port, which belongs to this
 * one document: whatever else got into the frame would hear nothing and could say nothing.
 *
 * A sandboxed page may not load the app's blob addresses. So each picture comes along with the first
 * text that names it, and the page gets an address of its own in place of the app's.
 */
const bridge = `<script>(() => {
  const { port1: app, port2 } = new MessageChannel();
  const lent = new Map();
  parent.postMessage('frame', '*', [port2]);
  window.ReactNativeWebView = { postMessage: (text) => app.postMessage({ text: String(text) }) };

  const loadable = (text) =>
    text.replace(
      ${PREVIEW},
      (_, key, url) => key + (lent.get(url) ?? url),
    );
  app.onmessage = ({ data }) => {
    if ('script' in data) (0, eval)(data.script);
    else if ('areYouThere' in data) app.postMessage({ here: true });
    else {
      for (const { url, blob } of data.pictures) lent.set(url, URL.createObjectURL(blob));
      dispatchEvent(new MessageEvent('message', { data: loadable(data.text) }));
    }
  };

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
