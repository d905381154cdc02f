import { Paths } from 'expo-file-system';
import { useEffect, useImperativeHandle, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet } from 'react-native';
import { WebView, type WebViewProps } from 'react-native-webview';
import { randomUUID } from '@/platform/crypto';
import { cacheFolder } from '@/platform/files';
import { messageScript } from './messageScript';
import type { WebFrameProps } from './types';
import { useFrameLife } from './useFrameLife';

type Source = { uri: string } | { html: string; baseUrl?: string };

/** A web view cannot be moved to where it is shown, so none starts ahead. */
export const preparePage = (_makeHtml: () => string) => () => {};

export function WebFrame(props: WebFrameProps) {
  const { key, restart } = useFrameLife(props.html, props.onGone);
  return <Frame key={key} {...props} onGone={restart} />;
}

function Frame(props: WebFrameProps) {
  const { ref, appView, title, onMessage, onError, onGone, style, testID } = props;
  const view = useRef<WebView>(null);
  const source = useSource(props);

  useImperativeHandle(ref, () => ({
    post: (text) => view.current?.injectJavaScript(messageScript(text)),
    inject: (script) => view.current?.injectJavaScript(`${script};true;`),
  }));

  if (!source) return <ActivityIndicator size="small" style={[styles.frame, style]} />;
  const ownAddress = 'uri' in source ? source.uri : source.baseUrl;

  return (
    <WebView
      ref={view}
      source={source}
      // An address that is not listed here would be handed to the system instead of being refused.
      originWhitelist={['*']}
      onShouldStartLoadWithRequest={({ url, isTopFrame }) =>
        props.foreign ||
        isTopFrame === false ||
        [ownAddress, `${ownAddress}/`, 'about:blank'].includes(url)
      }
      onMessage={(event) => onMessage?.(event.nativeEvent.data)}
      onError={onError}
      onRenderProcessGone={onGone}
      onContentProcessDidTerminate={onGone}
      accessibilityLabel={title}
      style={[styles.frame, style]}
      testID={testID}
      {...(appView && appViewSettings())}
      {...(props.playsMedia && mediaSettings)}
    />
  );
}

const mediaSettings: WebViewProps = {
  allowsInlineMediaPlayback: true,
  mediaPlaybackRequiresUserAction: false,
  allowsFullscreenVideo: true,
};

const appViewSettings = (): WebViewProps => ({
  scrollEnabled: false,
  showsVerticalScrollIndicator: false,
  showsHorizontalScrollIndicator: false,
  bounces: false,
  overScrollMode: 'never',
  allowFileAccess: true,
  allowFileAccessFromFileURLs: true,
  allowingReadAccessToURL: Paths.cache.uri,
  domStorageEnabled: false,
  allowsLinkPreview: false,
  // The app scales the text itself; Android would apply the system's font scale a second time.
  textZoom: 100,
});

/** Null while the document's file is being written. Without the file its text is loaded. */
function useSource({ html, baseUrl, appView }: WebFrameProps): Source | null {
  const [source, setSource] = useState<Source | null>(appView ? null : { html, baseUrl });
  const documentFolder = appView?.documentFolder;

  useEffect(() => {
    if (documentFolder === undefined) return;
    const name = `${randomUUID()}.html`;
    const folder = cacheFolder(documentFolder);
    const written = folder
      .write(name, html)
      .then(() => folder.uriOf(name))
      .then(
        (uri) => setSource({ uri }),
        () => setSource({ html, baseUrl: Paths.cache.uri }),
      );
    return () => void written.then(() => folder.remove(name)).catch(() => {});
  }, [documentFolder, html]);

  return source;
}

const styles = StyleSheet.create({ frame: { flex: 1, backgroundColor: 'transparent' } });
