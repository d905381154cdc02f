import type { ReactNode, RefObject } from 'react';
import { StyleSheet, View } from 'react-native';
import type { ChatWebViewHandle } from '@/chat-page/chatWebViewProps';
import { SharedMachineLine } from '@/machines/SharedMachineLine';
import { Toast, type ToastState } from '@/ui/status/Toast';
import { useModelState } from '@/ui/useModel';
import { ConnectionLine } from './header/ConnectionLine';
import { AcpPermissionNotice } from './notices/AcpPermissionNotice';
import { WeChatRpaDeliveryNotice } from './notices/WeChatRpaDeliveryNotice';
import { CatchingUpLine } from './transcript/CatchingUpLine';
import { ChatTranscriptView, type ChatTranscriptViewProps } from './transcript/ChatTranscriptView';
import { ScrollToLatestButton } from './transcript/ScrollToLatestButton';

interface ChatScreenColumnProps extends ChatTranscriptViewProps {
  chatWebViewRef: RefObject<ChatWebViewHandle | null>;
  header?: ReactNode;
  composer: ReactNode;
  toast: ToastState;
  onToastHide(): void;
  onOpenExternalChannel?(): void;
}

/** A conversation from top to bottom: header, notices, transcript, composer. */
export function ChatScreenColumn(props: ChatScreenColumnProps) {
  const { header, composer, toast, onToastHide, onOpenExternalChannel, ...transcript } = props;
  const { chat, chatWebViewRef } = props;
  const machineId = useModelState(chat, (facts) => facts.machineId);
  const hasMessages = useModelState(chat.transcript, ({ messages }) => messages.length > 0);
  const isScrolledUp = useModelState(chat.scroll, (scroll) => scroll.showScrollBtn);
  const showScrollBtn = hasMessages && isScrolledUp;
  return (
    <View style={styles.fill}>
      {header || <ConnectionLine chat={chat} />}
      <SharedMachineLine machineId={machineId} />
      <WeChatRpaDeliveryNotice
        chat={chat}
        onShowMessage={(id) => chatWebViewRef.current?.scrollToMessage(id)}
        onOpenExternalChannel={onOpenExternalChannel}
      />
      <View style={styles.fill}>
        <ChatTranscriptView {...transcript} />
        <CatchingUpLine chat={chat} aboveButton={showScrollBtn} />
        {showScrollBtn && (
          <ScrollToLatestButton
            desktop={props.desktop}
            onPress={() => chatWebViewRef.current?.scrollToBottom()}
            testID="chat-scroll-to-bottom"
          />
        )}
      </View>
      <AcpPermissionNotice chat={chat} desktop={props.desktop} />
      {/* The toast never covers the composer, because it may be about the text there. */}
      <View>{toast && <Toast visible {...toast} bottom={12} onHide={onToastHide} />}</View>
      {composer}
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
