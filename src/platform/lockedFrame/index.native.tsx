import { useRef } from 'react';
import { WebView, type WebViewProps } from 'react-native-webview';
import { os } from '@/platform/os';
import { messageScript } from '@/platform/webFrame/messageScript';
import { useFrameLife } from '@/platform/webFrame/useFrameLife';
import { CAGE, cageMessages, safeWebViewNavigation } from './cage';
import type { LockedFrameProps } from './types';

/** Without `onMessage` the view has no bridge. */
const locked: WebViewProps = {
  // An address that is not listed here would be handed to the system instead of being refused.
  originWhitelist: ['*'],
  onShouldStartLoadWithRequest: ({ url }) => safeWebViewNavigation(url),
  // On Android this would delete the cookies of the whole app.
  incognito: os === 'ios',
  sharedCookiesEnabled: false,
  thirdPartyCookiesEnabled: false,
  domStorageEnabled: false,
  allowFileAccess: false,
  allowFileAccessFromFileURLs: false,
  allowUniversalAccessFromFileURLs: false,
  javaScriptCanOpenWindowsAutomatically: false,
  setSupportMultipleWindows: false,
  mediaCapturePermissionGrantType: 'deny',
  allowsLinkPreview: false,
  allowsInlineMediaPlayback: true,
};

export function LockedFrame(props: LockedFrameProps) {
  const { html, scripts = false, title, background, onError, testID } = props;
  const view = useRef<WebView>(null);
  const { key } = useFrameLife(html);
  const filled = useRef<number>(undefined);

  const fill = () => {
    if (!scripts || filled.current === key) return;
    filled.current = key;
    for (const message of cageMessages(html))
      view.current?.injectJavaScript(messageScript(message));
  };

  return (
    <WebView
      key={key}
      ref={view}
      {...locked}
      source={{ html: scripts ? CAGE : html, baseUrl: 'about:blank' }}
      javaScriptEnabled={scripts}
      onLoad={fill}
      onError={onError}
      // A page that ended its process is not started again: it would do so for ever.
      onRenderProcessGone={onError}
      onContentProcessDidTerminate={onError}
      accessibilityLabel={title}
      style={{ backgroundColor: background }}
      testID={testID}
    />
  );
}
