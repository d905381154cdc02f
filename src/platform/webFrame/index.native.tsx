import { File, Paths } from 'expo-file-system';
import { useEffect, useImperativeHandle, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet } from 'react-native';
import { WebView, type WebViewProps } from 'react-native-webview';
import { regainAudioFocus } from '@/platform/audio/audioFocus';
import { randomUUID } from '@/platform/crypto';
import { cacheFolder } from '@/platform/files';
import { messageScript } from './messageScript';
import type { WebFrameProps } from './types';
import { useFrameKey } from './useFrameKey';

type Source = { uri: string } | { html: string; baseUrl?: string };

const documents = cacheFolder('chat-webview-documents');
// Deletes files that are left because the system ended the app while pages were shown.
documents.clear().catch(() => {});
const NEXT = 'next.html';
/** How long to wait after the start of the app, which has more urgent work then. */
const AFTER_START_MS = 2000;

let prepared: { html: string; file: File } | null = null;

/**
 * Writes this document to a file, so that the next page with the same document opens sooner. The page
 * itself is not started in advance, as it is in a browser, because a web view can't be moved to its place.
 * After a call of the returned function, the file is no longer used.
 */
export function preparePage(makeHtml: () => string): () => void {
  const timer = setTimeout(() => {
    const html = makeHtml();
    documents
      .write(NEXT, html)
      .then(() => documents.uriOf(NEXT))
      .then(
        (uri) => {
          prepared = { html, file: new File(uri) };
        },
        () => {},
      );
  }, AFTER_START_MS);
  return () => {
    clearTimeout(timer);
    prepared = null;
  };
}

/** Call this when a page didn't start. The prepared file may be damaged, so it isn't used any more. */
export function replacePreparedPage(): void {
  prepared = null;
}

export function WebFrame(props: WebFrameProps) {
  const { key, restart } = useFrameKey(props.html, props.onGone);
  return <Frame key={key} {...props} onGone={restart} />;
}

function Frame(props: WebFrameProps) {
  const { ref, appView, title, playsMedia, onMessage, onError, onGone, style, testID } = props;
  const view = useRef<WebView>(null);
  const source = useSource(props);
  // On Android, a page with a video takes the audio focus from a voice conversation and never gives it
  // back, so the app asks for it again when the page closes.
  useEffect(() => (playsMedia ? regainAudioFocus : undefined), [playsMedia]);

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
      // Lists all addresses, so that the next function decides about each of them. An address that is not
      // listed would be opened by the system, outside the app.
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
  // The app scales the text itself, so Android must not apply the system's font scale as well.
  textZoom: 100,
});

/**
 * Returns null while the document is being written to a file. If the file can't be written, the web view
 * gets the document as a text.
 */
function useSource({ html, baseUrl, appView }: WebFrameProps): Source | null {
  const [known] = useState<Source | null>(() => {
    if (!appView) return { html, baseUrl };
    // The file may be gone, because the system can empty the cache.
    return prepared?.html === html && prepared.file.exists ? { uri: prepared.file.uri } : null;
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
