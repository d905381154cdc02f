import { View } from 'react-native';
import type { Chat } from '@/chat/chat';
import { FilePanel } from '@/files/panel/FilePanel';
import type { FilePreviewRequest } from '@/files/panel/filePanelModel';
import { themedStyles } from '@/ui/themedStyles';
import { useModelState } from '@/ui/useModel';

export interface DesktopChatFilesProps {
  chat: Chat;
  /** They fill the workspace; otherwise they choose a width of their own within it. */
  narrow: boolean;
  /** Of the whole workspace. */
  width: number;
  previewRequest: FilePreviewRequest | null;
  onClose(): void;
}

/** The files of the session's directory, at the side of its conversation. */
export function DesktopChatFiles(props: DesktopChatFilesProps) {
  const { chat, narrow, width, previewRequest, onClose } = props;
  const styles = useStyles();
  const workDir = useModelState(chat, (facts) => facts.workDir);
  const { filePreviewRefreshToken } = useModelState(chat.actions);
  return (
    <View style={narrow ? styles.whole : [styles.side, { width: Math.round(width * 0.42) }]}>
      <FilePanel
        presentation="sidebar"
        send={chat.session.send}
        workDir={workDir}
        refreshToken={filePreviewRefreshToken}
        previewRequest={previewRequest}
        onInsertRef={chat.actions.handleInsertRef}
        onSelectionAiAction={chat.actions.handleFileSelectionAiAction}
        onSelectionQuoteAction={chat.actions.handleFileSelectionQuoteAction}
        onClose={onClose}
      />
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  whole: { flex: 1 },
  side: { flex: 1, borderLeftWidth: 1, borderColor: colors.border },
}));
