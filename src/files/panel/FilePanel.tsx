import { type Ref, useEffect, useImperativeHandle, useRef } from 'react';
import { View } from 'react-native';
import type { FilePreviewRequest } from '@/files/preview/previewRequest';
import { saveNativeBytes } from '@/files/transfer/saveToDevice';
import { i18n } from '@/i18n/setup';
import { alert, confirm } from '@/platform/dialogs';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModel, useModelState } from '@/ui/useModel';
import { useOnChange } from '@/ui/useOnChange';
import { FolderView } from './FolderView';
import { createFilePanel, type FilePanelInputs } from './filePanelModel';
import { NoticeBar } from './NoticeBar';
import { PreviewView } from './PreviewView';
import { useDesktopFileDrop } from './useDesktopFileDrop';
import { usePrompt } from './usePrompt';

/** Lets the parent close the panel, for example for the system's back button. */
export interface FilePanelHandle {
  close(): void;
}

export interface FilePanelProps extends FilePanelInputs {
  ref?: Ref<FilePanelHandle>;
  previewRequest?: FilePreviewRequest | null;
  /** If false, files can only be viewed, and saved as copies. */
  mayChange: boolean;
  /** Whether the machine can be reached. When this becomes true, failed requests are repeated. */
  isReachable: boolean;
  /** Grows when the agent may have changed files. */
  refreshToken?: number;
  presentation?: 'sidebar' | 'fullscreen';
  onClose: () => void;
}

/** Shows the files of a session's machine. They are loaded anew each time the panel is mounted. */
export function FilePanel({
  ref,
  previewRequest,
  presentation,
  mayChange,
  isReachable,
  refreshToken,
  ...props
}: FilePanelProps) {
  const { onClose, ...inputs } = props;
  const styles = useStyles();
  const [promptDialog, prompt] = usePrompt();
  const [notice, panel] = useModel(
    (latest) => {
      const device = { t: i18n.t, alert, confirm, prompt, save: saveNativeBytes };
      return createFilePanel(latest, device, mayChange);
    },
    [prompt, mayChange],
    { inputs, select: (state) => state.notice },
  );
  const isPreviewing = useModelState(panel.preview, ({ file }) => file !== null);
  const { workDir } = inputs;

  // biome-ignore lint/correctness/useExhaustiveDependencies(workDir): the folder may become known late
  useEffect(() => void panel.showWorkDir(), [panel, workDir]);
  useOnChange(refreshToken, () => void panel.update());
  useEffect(() => {
    if (isReachable) void panel.retry();
  }, [panel, isReachable]);
  useEffect(() => {
    if (previewRequest) void panel.applyRequest(previewRequest);
  }, [panel, previewRequest]);

  const close = async () => {
    if (await panel.mayLeave()) onClose();
  };
  useImperativeHandle(ref, () => ({ close }));

  const target = useRef<View>(null);
  useDesktopFileDrop(panel.uploads.uploadDroppedFiles, mayChange, {
    onDirectories: panel.uploads.uploadDroppedFolders,
    onError: panel.uploads.showUploadFailure,
    target,
  });

  const view = { panel, fullscreen: presentation === 'fullscreen', onClose: close };
  const bar = notice && <NoticeBar {...notice} testID="download-status-banner" />;
  return (
    <View ref={target} style={styles.panel}>
      {/* The list stays mounted below an open file, so that it keeps its scroll position. */}
      <View
        aria-hidden={isPreviewing}
        style={styles.panel}
        testID={isPreviewing ? undefined : 'file-browser-panel'}
      >
        <FolderView {...view} isCovered={isPreviewing} notice={!isPreviewing && bar} />
      </View>
      {isPreviewing && <PreviewView {...view} notice={bar} />}
      {promptDialog}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  panel: { flex: 1, backgroundColor: colors.bg },
}));
