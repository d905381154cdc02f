import { useRef } from 'react';
import { WebView, type WebViewProps } from 'react-native-webview';
import { os } from '@/platform/os';
import { messageScript } from '@/platform/webFrame/messageScript';
import { safeWebViewNavigation } from './cage';
import type { LockedFrameProps } from './types';
import { useCage } from './useCage';

/** There is no `onMessage`, so the page can't send anything to the app. */
const locked: WebViewProps = {
  // Lists all addresses, so that the next function decides about each of them. An address that is not
  // listed would be opened by the system, outside the app.
  originWhitelist: ['*'],
  onShouldStartLoadWithRequest: ({ url }) => safeWebViewNavigation(url),
  // Only on iOS. On Android, this would delete the cookies of the whole app.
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
  const { scripts = false, title, background, onError, testID } = props;
  const view = useRef<WebView>(null);
  const { document, key, onLoad } = useCage(props, (message) =>
    view.current?.injectJavaScript(messageScript(message)),
  );

  return (
    <WebView
      key={key}
      ref={view}
      {...locked}
      source={{ html: document, baseUrl: 'about:blank' }}
      javaScriptEnabled={scripts}
      onLoad={onLoad}
      onError={onError}
      // A page whose process has ended is not started again, because it could end the process each time.
      onRenderProcessGone={onError}
      onContentProcessDidTerminate={onError}
      accessibilityLabel={title}
      style={{ backgroundColor: background }}
      testID={testID}
    />
  );
}
