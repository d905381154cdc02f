import { File, Paths } from 'expo-file-system';
import { useEffect, useImperativeHandle, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet } from 'react-native';
import { WebView, type WebViewProps } from 'react-native-webview';
import { regainFocus } from '@/platform/audio/audioFocus';
import { randomUUID } from '@/platform/crypto';
import { cacheFolder } from '@/platform/files';
import { messageScript } from './messageScript';
import type { WebFrameProps } from './types';
import { useFrameLife } from './useFrameLife';

type Source = { uri: string } | { html: string; baseUrl?: string };

const documents = cacheFolder('chat-webview-documents');
// The system may have ended the app while pages were on show.
documents.clear().catch(() => {});
const NEXT = 'next.html';
/** The app has more urgent things to do when it starts. */
const AFTER_START_MS = 2000;

let ahead: { html: string; file: File } | null = null;

/**
 * Keeps this document in a file, until the returned function is called. A web view cannot be moved to
 * where it is shown, so the page itself starts only there.
 */
export function preparePage(makeHtml: () => string): () => void {
  const timer = setTimeout(() => {
    const html = makeHtml();
    documents
      .write(NEXT, html)
      .then(() => documents.uriOf(NEXT))
      .then(
        (uri) => {
          ahead = { html, file: new File(uri) };
        },
        () => {},
      );
  }, AFTER_START_MS);
  return () => {
    clearTimeout(timer);
    ahead = null;
  };
}

/** A page never started, and the fault may lie in the file: the next page writes one of its own. */
export function replacePageAhead(): void {
  ahead = null;
}

export function WebFrame(props: WebFrameProps) {
  const { key, restart } = useFrameLife(props.html, props.onGone);
  return <Frame key={key} {...props} onGone={restart} />;
}

function Frame(props: WebFrameProps) {
  const { ref, appView, title, playsMedia, onMessage, onError, onGone, style, testID } = props;
  const view = useRef<WebView>(null);
  const source = useSource(props);
  // On Android a page that plays takes the sound from a call, and never gives it back by itself.
  useEffect(() => (playsMedia ? regainFocus : undefined), [playsMedia]);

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
      {...(playsMedia && mediaSettings)}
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
  const [known] = useState<Source | null>(() => {
    if (!appView) return { html, baseUrl };
    // The system may have emptied the cache.
    return ahead?.html === html && ahead.file.exists ? { uri: ahead.file.uri } : null;
  });
  const [written, setWritten] = useState<Source | null>(null);

  useEffect(() => {
    if (known) return;
    const name = `${randomUUID()}.html`;
    const writing = documents
      .write(name, html)
      .then(() => documents.uriOf(name))
      .then(
        (uri) => setWritten({ uri }),
        () => setWritten({ html, baseUrl: Paths.cache.uri }),
      );
    return () => void writing.then(() => documents.remove(name)).catch(() => {});
  }, [known, html]);

  return known ?? written;
}

const styles = StyleSheet.create({ frame: { flex: 1, backgroundColor: 'transparent' } });
