import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import type {
  FileSelectionAiRequest,
  FileSelectionQuoteRequest,
} from '@/chat/actions/fileSelectionTexts';
import { createFileReferences } from '@/files/fileReferences';
import { FilePreview } from '@/files/preview/FilePreview';
import { NewerVersionLine } from '@/files/preview/NewerVersionLine';
import type { PreviewFile } from '@/files/preview/previewRequest';
import { isLoading } from '@/files/preview/shownFile';
import { DesktopIconButton } from '@/ui/desktop/DesktopIconButton';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { readsFile } from '@/ui/desktop/rowList';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { tint } from '@/ui/theme/tones';
import { useModel, useModelState } from '@/ui/useModel';
import { DesktopFilesHeader } from './DesktopFilesHeader';
import { DesktopFileToolbarButton } from './DesktopFileToolbarButton';
import { SelectionActions } from './selection/SelectionActions';
import type { SessionFiles } from './sessionFiles';

export interface FileActions {
  /**
   * This callback and the next two pass a file, or text from a file, to a chat. They are missing if no chat
   * can receive it.
   */
  onInsertRef?(path: string): void;
  onSelectionAiAction?(request: FileSelectionAiRequest): void;
  onSelectionQuoteAction?(request: FileSelectionQuoteRequest): void;
  onClose(): void;
}

interface Props extends FileActions {
  files: SessionFiles;
  file: PreviewFile;
  onBack(): void;
}

/** One open file. The person can save the file, or pass the file or a part of its text to the chat. */
export function DesktopChatFilePreview({ files, file, onBack, onClose, ...chat }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const preview = useModelState(files.preview);
  const { content, data, reading, error } = preview;
  const loading = isLoading(preview);
  const { onInsertRef, onSelectionAiAction, onSelectionQuoteAction } = chat;
  const [isReferenced, references] = useModel(
    (latest: () => typeof onInsertRef) => createFileReferences((path) => latest()?.(path)),
    [],
    { select: (referenced) => referenced === file.path, inputs: onInsertRef },
  );
  const { downloading, saved, notice } = useModelState(files.copy);
  const selectedFile = { filePath: file.path, filename: file.name };

  return (
    <View {...readsFile} style={styles.preview} testID="desktop-file-preview">
      <DesktopFilesHeader
        leading={
          <DesktopIconButton
            icon="chevron-back"
            label={t('back')}
            onPress={onBack}
            testID="desktop-file-back"
          />
        }
        title={file.name}
        path={file.path}
      >
        <DesktopIconButton
          icon="close"
          label={t('close')}
          onPress={onClose}
          testID="desktop-file-close"
        />
      </DesktopFilesHeader>
      <View style={styles.actions}>
        <DesktopFileToolbarButton
          icon="download-outline"
          label={t('desktop_file_download')}
          loading={downloading}
          onPress={() => void files.download()}
          testID="desktop-file-download"
        />
        <DesktopFileToolbarButton
          icon="folder-open-outline"
          label={t('desktop_show_in_folder')}
          disabled={!saved || downloading}
          onPress={() => void files.copy.reveal()}
          testID="desktop-file-reveal"
        />
        {onInsertRef && (
          <DesktopFileToolbarButton
            icon={isReferenced ? 'checkmark' : 'at'}
            label={t('insert_ref')}
            disabled={downloading || isReferenced}
            onPress={() => references.insert(file.path)}
            testID="desktop-file-insert-ref"
          />
        )}
      </View>
      {notice && (
        <View role="alert" style={[styles.notice, styles[notice.kind]]}>
          <Text step="desktop.metadata" tone={notice.kind}>
            {notice.message}
          </Text>
        </View>
      )}
      <NewerVersionLine text={preview.doubt} reading={reading} onPress={files.preview.refresh} />
      {loading || error ? (
        <View style={styles.note}>
          {loading ? (
            <Spinner />
          ) : (
            <>
              <Text role="alert" step="desktop.body" tone="secondary" centred>
                {error}
              </Text>
              {!preview.isFinal && (
                <DesktopMachineAction
                  compact
                  label={t('retry')}
                  busy={reading}
                  onPress={() => void files.retry()}
                  testID="desktop-file-retry"
                />
              )}
            </>
          )}
        </View>
      ) : (
        <SelectionActions
          onAiAction={
            onSelectionAiAction &&
            ((actionId, selectedText) =>
              onSelectionAiAction({ ...selectedFile, actionId, selectedText }))
          }
          onQuote={
            onSelectionQuoteAction &&
            ((selection) => onSelectionQuoteAction({ ...selectedFile, ...selection }))
          }
        >
          <FilePreview
            key={file.path}
            filename={file.name}
            content={content}
            data={data}
            loading={loading}
            error={error}
            targetLine={file.line}
            targetEndLine={file.endLine}
            onResourcePress={files.openLink}
          />
        </SelectionActions>
      )}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  preview: { flex: 1 },
  actions: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: 2,
    paddingHorizontal: 9,
    paddingVertical: 6,
  },
  notice: { paddingHorizontal: 16, paddingVertical: 8 },
  success: { backgroundColor: tint(colors.success) },
  error: { backgroundColor: tint(colors.error) },
  note: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12, padding: 24 },
}));
