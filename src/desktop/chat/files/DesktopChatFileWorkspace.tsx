import { useEffect, useRef } from 'react';
import { View } from 'react-native';
import type { FilePreviewRequest } from '@/files/preview/previewRequest';
import { i18n } from '@/i18n/setup';
import { restoreWebModalFocus } from '@/platform/modal/webModalFocus';
import { useAuthStore } from '@/service/sign-in/authStore';
import { onMachineReturn } from '@/sync/relay/status/machineConnection';
import { focusTestId } from '@/ui/desktop/focusTestId';
import { useEscapeKey } from '@/ui/modal/useModalFocus';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModel, useModelState } from '@/ui/useModel';
import { useOnChange } from '@/ui/useOnChange';
import { DesktopChatFilePreview, type FileActions } from './DesktopChatFilePreview';
import { DesktopFileBrowser, fileRowTestId } from './DesktopFileBrowser';
import { createSessionFiles } from './sessionFiles';

interface Props extends FileActions {
  /** Empty if the session has no machine. */
  machineId: string;
  sessionId: string;
  workDir: string;
  previewRequest: FilePreviewRequest | null;
  /** Grows when the agent may have changed files. */
  refreshRevision?: number;
}

/** The files of a session's directory. The person can read and save them. */
export function DesktopChatFileWorkspace(props: Props) {
  const { machineId, sessionId, workDir, previewRequest, refreshRevision, onClose } = props;
  const styles = useStyles();
  const accountId = useAuthStore((state) => state.user?.id ?? '');
  const [, files] = useModel(
    () =>
      createSessionFiles(
        { accountId, machineId, sessionId, rootPath: workDir || undefined },
        i18n.t,
      ),
    [accountId, machineId, sessionId, workDir],
    { select: () => null },
  );
  const file = useModelState(files.preview, (preview) => preview.file);
  useEscapeKey(true, onClose, { includeEditable: true });

  useEffect(() => {
    if (previewRequest) void files.applyRequest(previewRequest);
  }, [files, previewRequest]);

  const workspace = useRef<View>(null);
  // Moves the focus to the files. After a click on a link in the conversation, the conversation's iframe
  // has the focus, and would receive all key presses.
  // biome-ignore lint/correctness/useExhaustiveDependencies(previewRequest): each request opens the files
  useEffect(() => {
    const frame = requestAnimationFrame(() => restoreWebModalFocus(workspace.current));
    return () => cancelAnimationFrame(frame);
  }, [previewRequest]);

  useOnChange(refreshRevision, () => void files.update());
  useEffect(() => onMachineReturn(machineId, files.retry), [files, machineId]);

  return (
    <View ref={workspace} tabIndex={-1} style={styles.workspace} testID="desktop-files">
      {/* The folder stays mounted while a file covers it, so that it keeps its scroll position. */}
      <View aria-hidden={!!file} style={[styles.fill, file && styles.hidden]}>
        <DesktopFileBrowser files={files} onClose={onClose} />
      </View>
      {file && (
        <DesktopChatFilePreview
          {...props}
          files={files}
          file={file}
          onBack={() => {
            files.closePreview();
            focusTestId(fileRowTestId(file.path), 'desktop-files-folder');
          }}
        />
      )}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  workspace: {
    flex: 1,
    minWidth: 0,
    backgroundColor: colors.bg,
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  fill: { flex: 1 },
  hidden: { display: 'none' },
}));
