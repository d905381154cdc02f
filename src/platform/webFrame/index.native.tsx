import { forwardRef, useImperativeHandle, useRef } from 'react';
import { WebView } from 'react-native-webview';
import type { WebFrameHandle, WebFrameProps } from './types';

const ownPages = ['about:blank', 'about:srcdoc'];

export const WebFrame = forwardRef<WebFrameHandle, WebFrameProps>(function WebFrame(
  { html, baseUrl, title, onMessage, onLoad, onError, onGone, style, testID },
  ref,
) {
  const view = useRef<WebView>(null);

  useImperativeHandle(ref, () => ({
    post: (text) =>
      view.current?.injectJavaScript(
        `window.dispatchEvent(new MessageEvent('message',{data:${scriptText(text)}}));true;`,
      ),
    inject: (script) => view.current?.injectJavaScript(`${script};true;`),
  }));

  const gone = () => {
    onGone?.();
    view.current?.reload();
  };

  return (
    <WebView
      ref={view}
      source={{ html, baseUrl }}
      originWhitelist={['*']}
      onMessage={(event) => onMessage?.(event.nativeEvent.data)}
      onLoad={onLoad}
      onError={onError}
      onRenderProcessGone={gone}
      onContentProcessDidTerminate={gone}
      // The document is ours; whatever wants to lead the frame elsewhere is refused.
      onShouldStartLoadWithRequest={({ url, isTopFrame }) =>
        isTopFrame === false || ownPages.includes(url) || (!!baseUrl && url.startsWith(baseUrl))
      }
      accessibilityLabel={title}
      style={[{ flex: 1, backgroundColor: 'transparent' }, style]}
      testID={testID}
    />
  );
});

/** A text as a script literal; the two line separators end a line in older engines. */
const scriptText = (text: string): string =>
  JSON.stringify(text)
    .replace(/\u2028/g, '\\u2028')
    .replace(/\u2029/g, '\\u2029');
