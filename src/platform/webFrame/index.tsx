import {
  createElement,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
} from 'react';
import { StyleSheet, View } from 'react-native';
import { type FromFrame, type ToFrame, withBridge } from './frameBridge';
import type { WebFrameProps } from './types';
import { useFrameLife } from './useFrameLife';

export function WebFrame(props: WebFrameProps) {
  const { key, restart } = useFrameLife(props.html, props.onGone);
  return <Frame key={key} {...props} onGone={restart} />;
}

function Frame(props: WebFrameProps) {
  const { ref, html, title, onLoad, onError, style, testID } = props;
  const frame = useRef<HTMLIFrameElement>(null);
  const port = useRef<MessagePort>(undefined);
  const document = useMemo(() => withBridge(html), [html]);

  const send = (message: ToFrame) => port.current?.postMessage(message);
  useImperativeHandle(ref, () => ({
    post: (text) => send({ text }),
    inject: (script) => send({ script }),
  }));

  const receive = useEffectEvent(async ({ data }: MessageEvent<FromFrame>) => {
    const { onMessage, onGone, appView } = props;
    if ('text' in data) onMessage?.(data.text);
    // A browser cannot keep a script from leading its frame away; the page is put back instead.
    else if ('leaving' in data) onGone?.();
    else send({ url: data.wantedUrl, picture: appView && (await ownBlob(data.wantedUrl)) });
  });

  useLayoutEffect(() => {
    const connect = ({ source, ports: [offered] }: MessageEvent) => {
      if (port.current || !offered || source !== frame.current?.contentWindow) return;
      port.current = offered;
      offered.onmessage = receive;
    };
    window.addEventListener('message', connect);
    return () => {
      window.removeEventListener('message', connect);
      port.current?.close();
    };
  }, []);

  return (
    <View style={[styles.frame, style]} testID={testID}>
      {createElement('iframe', {
        ref: frame,
        srcDoc: document,
        title,
        // Without "allow-same-origin" the page can neither read our storage nor our document.
        sandbox: 'allow-scripts',
        allow: props.playsMedia ? 'autoplay *; fullscreen *' : undefined,
        onLoad,
        onError,
        style: { border: 0, width: '100%', height: '100%', flex: 1, background: 'transparent' },
      })}
    </View>
  );
}

async function ownBlob(url: string): Promise<Blob | undefined> {
  if (!url.startsWith(`blob:${location.origin}/`)) return undefined;
  return fetch(url).then(
    (response) => response.blob(),
    () => undefined,
  );
}

const styles = StyleSheet.create({ frame: { flex: 1, overflow: 'hidden' } });
