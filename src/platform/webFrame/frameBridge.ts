import { FRAME_FOCUS } from '@/platform/appState/seen';

/** A picture, and the blob address under which the app shows this picture. */
export interface Picture {
  url: string;
  blob: Blob;
}

/** The messages between the app and the bridge script in a browser's iframe. */
export type ToFrame =
  { text: string; pictures: Picture[] } | { script: string } | { areYouThere: true };
export type FromFrame =
  | { text: string }
  /** The person drags files over the page. */
  | { dragged: true }
  | { here: true }
  /** The page is being replaced by another one. */
  | { leaving: true };

// Finds the addresses of pictures in a text for the page, which is JSON. The same characters in somebody's
// message don't match, because JSON puts a backslash before their quotation marks.
const PREVIEW = /("preview(?:Data|Url)":")(blob:http[^"]*)/g;

export const picturesIn = (text: string): string[] => [
  ...new Set([...text.matchAll(PREVIEW)].map(([, , url = '']) => url)),
];

/**
 * A script that gives the page the same connection to the app as a phone's web view. The messages go
 * through a port that belongs to this one document, so another document in the frame can neither read nor
 * send messages.
 *
 * A sandboxed page can't load the app's blob addresses. So the app sends each picture with the first text
 * that contains its address, and the script puts a new address into the text.
 */
const bridge = `<script>(() => {
  const { port1: app, port2 } = new MessageChannel();
  const ownUrls = new Map();
  parent.postMessage('frame', '*', [port2]);
  window.ReactNativeWebView = { postMessage: (text) => app.postMessage({ text: String(text) }) };

  const loadable = (text) =>
    text.replace(
      ${PREVIEW},
      (_, key, url) => key + (ownUrls.get(url) ?? url),
    );
  app.onmessage = ({ data }) => {
    if ('script' in data) (0, eval)(data.script);
    else if ('areYouThere' in data) app.postMessage({ here: true });
    else {
      for (const { url, blob } of data.pictures) ownUrls.set(url, URL.createObjectURL(blob));
      dispatchEvent(new MessageEvent('message', { data: loadable(data.text) }));
    }
  };

  addEventListener('click', (event) => {
    if (event.target.closest?.('a[href]')) event.preventDefault();
  }, true);
  // Otherwise the browser would open a file that is dropped here instead of the page.
  addEventListener('dragover', (event) => {
    event.preventDefault();
    if (event.dataTransfer.types.includes('Files')) app.postMessage({ dragged: true });
  });
  addEventListener('drop', (event) => event.preventDefault());
  for (const change of ['focus', 'blur']) {
    addEventListener(change, () => parent.postMessage('${FRAME_FOCUS}', '*'));
  }
  addEventListener('pagehide', () => app.postMessage({ leaving: true }));
})();</script>`;

export function withBridge(html: string): string {
  const head = /<head[^>]*>/i.exec(html);
  if (!head) return bridge + html;
  const end = head.index + head[0].length;
  return html.slice(0, end) + bridge + html.slice(end);
}
