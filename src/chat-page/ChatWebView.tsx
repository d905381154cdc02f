import {
  type Ref,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { useTranslation } from 'react-i18next';
import { ActivityIndicator, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { chatDocument } from '@/chat-page/chatDocument';
import { ChatPageHost } from '@/chat-page/chatPageHost';
import type { ChatWebViewHandle, ChatWebViewProps } from '@/chat-page/chatWebViewProps';
import { chatFontCss } from '@/chat-page/font/chatFont';
import { useChatFontSize } from '@/chat-page/font/useChatFontSize';
import { isWaitingWorker } from '@/model/session/sessionList';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { getAppActivity, subscribeAppActivity } from '@/platform/appState';
import { replacePreparedPage, WebFrame } from '@/platform/webFrame';
import type { WebFrameHandle } from '@/platform/webFrame/types';
import { LoadState } from '@/ui/status/LoadState';

const useWaitingWorkers = () =>
  useSessionsStore(
    useShallow(({ sessions }) => sessions.filter(isWaitingWorker).map(({ id }) => id)),
  );

/** A conversation, drawn by the page in `page/`. */
export function ChatWebView({
  ref,
  ...props
}: ChatWebViewProps & { ref?: Ref<ChatWebViewHandle> }) {
  const { colors, isDark, loadingOlder, desktop } = props;
  const { t } = useTranslation();
  const html = useMemo(
    () => chatDocument(t, { isDark, colors }, desktop),
    [t, isDark, colors, desktop],
  );

  const { size, desktop: isDense } = useChatFontSize();
  const system = useWindowDimensions();
  const fontScale = props.fontScale ?? system.fontScale;
  const fontCss = useMemo(
    () => chatFontCss(size, fontScale, '', isDense),
    [size, fontScale, isDense],
  );
  const visible = useSyncExternalStore(subscribeAppActivity, getAppActivity) === 'active';

  const frame = useRef<WebFrameHandle>(null);
  const waitingWorkers = useWaitingWorkers();
  const inputs = { ...props, fontCss, visible, waitingWorkers };
  const [host] = useState(() => new ChatPageHost(() => frame.current, inputs));
  useImperativeHandle(ref, () => host);
  const [tries, setTries] = useState(1);
  const isOverdue = useStore(host.isOverdue);
  // biome-ignore lint/correctness/useExhaustiveDependencies(html): a new document is a new page
  useLayoutEffect(() => host.pageLost(), [host, html]);
  useLayoutEffect(() => host.update(inputs));
  useEffect(() => () => host.close(), [host]);

  const background = { backgroundColor: colors.bg };
  return (
    <View style={[styles.fill, background]}>
      {loadingOlder && (
        <ActivityIndicator
          size="small"
          color={colors.textTertiary}
          style={styles.loadingOlder}
          testID="chat-loading-older"
        />
      )}
      <View style={styles.fill} onLayout={host.viewportChanged}>
        <WebFrame
          key={tries}
          ref={frame}
          html={html}
          appView
          title={t('chat')}
          onMessage={host.receive}
          onGone={host.pageLost}
          onError={host.pageFailed}
          style={background}
          testID="chat-page"
        />
        {isOverdue && (
          <LoadState
            state="failed"
            text={t('chat_page_failed')}
            onRetry={() => {
              replacePreparedPage();
              host.awaitNewPage();
              setTries(tries + 1);
            }}
            style={[StyleSheet.absoluteFill, background]}
            retryTestID="chat-page-retry"
          />
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  // The spinner lies over the page's top edge. A row of its own would push the text down and up again.
  loadingOlder: {
    position: 'absolute',
    top: 8,
    left: 0,
    right: 0,
    zIndex: 1,
    pointerEvents: 'none',
  },
});
