import { withBridge } from './frameBridge';

/** A document that runs in its own iframe. */
export interface FramePage {
  html: string;
  element: HTMLIFrameElement;
  /** The connection to the page's script. The port keeps messages from the script until the app listens. */
  port: Promise<MessagePort>;
  close(): void;
}

export function createFramePage(html: string): FramePage {
  const element = document.createElement('iframe');
  // Without "allow-same-origin", the page can read neither the app's storage nor its document.
  element.setAttribute('sandbox', 'allow-scripts');
  // The frame has to stay transparent. With a dark `color-scheme`, the browser would paint a white background
  // behind the document, which is light.
  element.style.cssText =
    'border: 0; width: 100%; height: 100%; flex: 1; background: transparent; color-scheme: light; pointer-events: auto';
  element.srcdoc = withBridge(html);

  const closing = new AbortController();
  const port = new Promise<MessagePort>((resolve) => {
    const connect = ({ source, ports: [offered] }: MessageEvent) => {
      if (offered && source === element.contentWindow) resolve(offered);
    };
    window.addEventListener('message', connect, { signal: closing.signal });
  });
  return {
    html,
    element,
    port,
    close() {
      closing.abort();
      void port.then((opened) => opened.close());
      element.remove();
    },
  };
}
