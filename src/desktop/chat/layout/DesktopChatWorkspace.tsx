import { type ReactNode, type Ref, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { conversationView } from '@/chat/composer/field/pageConversations';
import { resolveDesktopChatLayout } from './chatLayout';
import { useKeepConversationVisible } from './useKeepConversationVisible';

interface Props {
  conversation: ReactNode;
  /** The ref for the view that contains the conversation. */
  conversationRef: Ref<View>;
  contextOpen: boolean;
  closeContext(): void;
  /** `width` is the width of the whole workspace. */
  renderContext(narrow: boolean, width: number): ReactNode;
}

/**
 * A conversation with its files (the "context"). The files are beside the conversation, or replace it in a
 * narrow workspace. A hidden conversation keeps its state.
 */
export function DesktopChatWorkspace(props: Props) {
  const { conversation, conversationRef, contextOpen, closeContext, renderContext } = props;
  const workspace = useRef<View>(null);
  const [width, setWidth] = useState(0);
  const { mode, showConversation, showContext } = resolveDesktopChatLayout({ width, contextOpen });
  const narrow = mode === 'narrow';
  useKeepConversationVisible(workspace, width, contextOpen, closeContext);
  return (
    <View
      ref={workspace}
      {...conversationView}
      style={styles.workspace}
      onLayout={({ nativeEvent }) => setWidth(Math.round(nativeEvent.layout.width))}
      testID="desktop-chat-workspace"
    >
      <View
        ref={conversationRef}
        aria-hidden={!showConversation}
        style={[styles.fill, !showConversation && styles.hidden]}
      >
        {conversation}
      </View>
      {showContext && (
        <View style={narrow && styles.fill} testID="desktop-chat-context">
          {renderContext(narrow, width)}
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  workspace: { flex: 1, flexDirection: 'row' },
  fill: { flex: 1, minWidth: 0 },
  hidden: { display: 'none' },
});
