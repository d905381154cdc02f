import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import type { Chat } from '@/chat/chat';
import { useDesktopFilePanelWidth } from '@/desktop/window/filePanelWidth';
import { DesktopResizeHandle } from '@/desktop/window/resize/DesktopResizeHandle';
import type { FilePreviewRequest } from '@/files/preview/previewRequest';
import { useAuthStore } from '@/service/sign-in/authStore';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModelState } from '@/ui/useModel';
import { DesktopChatFileWorkspace } from './DesktopChatFileWorkspace';

interface DesktopChatFilesProps {
  chat: Chat;
  /** Whether the files fill the workspace. If not, the person can change their width. */
  narrow: boolean;
  /** The width of the whole workspace. */
  width: number;
  previewRequest: FilePreviewRequest | null;
  onClose(): void;
}

/** The files of the session's directory, at the side of its conversation. */
export function DesktopChatFiles(props: DesktopChatFilesProps) {
  const { chat, narrow, width, previewRequest, onClose } = props;
  const styles = useStyles();
  const { t } = useTranslation();
  const accountId = useAuthStore((state) => state.user?.id ?? '');
  const edge = useDesktopFilePanelWidth(accountId, width);
  const { machineId = '', workDir, mayChangeFiles } = useModelState(chat);
  const { filesRevision } = useModelState(chat.actions);
  return (
    <View style={narrow ? styles.whole : [styles.side, { width: edge.width }]}>
      <DesktopChatFileWorkspace
        machineId={machineId}
        workDir={workDir}
        previewRequest={previewRequest}
        sessionId={chat.session.sessionId}
        refreshRevision={filesRevision}
        {...(mayChangeFiles && {
          onInsertRef: chat.actions.handleInsertRef,
          onSelectionAiAction: chat.actions.handleFileSelectionAiAction,
          onSelectionQuoteAction: chat.actions.handleFileSelectionQuoteAction,
        })}
        onClose={onClose}
      />
      {!narrow && (
        <DesktopResizeHandle
          key={`${accountId} ${width}`}
          {...edge}
          label={t('desktop_split_resize')}
          style={styles.edge}
          testID="desktop-files-resize"
        />
      )}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  whole: { flex: 1 },
  edge: { left: -1 },
  side: { flex: 1, borderLeftWidth: 1, borderColor: colors.border },
}));
