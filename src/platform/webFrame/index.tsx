import { createElement, forwardRef, useEffect, useImperativeHandle, useMemo, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import type { WebFrameHandle, WebFrameProps } from './types';

/** Gives the page the same way out as a web view's, and lets the host run a script in it. */
const bridge = `<script>(() => {
  window.ReactNativeWebView = { postMessage: (text) => parent.postMessage({ frame: String(text) }, '*') };
  addEventListener('message', (event) => {
    if (event.source !== parent || typeof event.data !== 'object' || !event.data) return;
    event.stopImmediatePropagation();
    if (typeof event.data.script === 'string') (0, eval)(event.data.script);
    if (typeof event.data.text === 'string')
      dispatchEvent(new MessageEvent('message', { data: event.data.text }));
  });
})();</script>`;

function withBridge(html: string): string {
  const head = /<head[^>]*>/i.exec(html);
  if (!head) return bridge + html;
  const end = head.index + head[0].length;
  return html.slice(0, end) + bridge + html.slice(end);
}

export const WebFrame = forwardRef<WebFrameHandle, WebFrameProps>(function WebFrame(
  { html, title, onMessage, onLoad, onError, style, testID },
  ref,
) {
  const frame = useRef<HTMLIFrameElement>(null);
  const document = useMemo(() => withBridge(html), [html]);
  const listener = useRef(onMessage);
  listener.current = onMessage;

  useEffect(() => {
    const received = (event: MessageEvent) => {
      if (!frame.current || event.source !== frame.current.contentWindow) return;
      if (typeof event.data?.frame === 'string') listener.current?.(event.data.frame);
    };
    window.addEventListener('message', received);
    return () => window.removeEventListener('message', received);
  }, []);

  useImperativeHandle(ref, () => ({
    post: (text) => frame.current?.contentWindow?.postMessage({ text }, '*'),
    inject: (script) => frame.current?.contentWindow?.postMessage({ script }, '*'),
  }));

  return (
    <View style={[styles.frame, style]} testID={testID}>
      {createElement('iframe', {
        ref: frame,
        srcDoc: document,
        title,
        // Without "allow-same-origin" the page can neither read our storage nor our document.
        sandbox: 'allow-scripts',
        onLoad,
        onError,
        style: { border: 0, width: '100%', height: '100%', flex: 1, background: 'transparent' },
      })}
    </View>
  );
});

const styles = StyleSheet.create({ frame: { flex: 1, overflow: 'hidden' } });
