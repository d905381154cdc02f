import { withBridge } from './frameBridge';

/** A document that runs in an iframe of its own. */
export interface FramePage {
  html: string;
  element: HTMLIFrameElement;
  /** The way to its script. What that says before somebody listens waits in here. */
  port: Promise<MessagePort>;
  close(): void;
}

export function createFramePage(html: string): FramePage {
  const element = document.createElement('iframe');
  // Without "allow-same-origin" the page can neither read our storage nor our document.
  element.setAttribute('sandbox', 'allow-scripts');
  // Around a light document in a dark frame the browser would paint a white ground.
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
