/*
 * Shows the open file of the panel, either as a preview or, for markdown, as a text field. The
 * preview model supplies the file and its content, and the editor model supplies the draft, whose
 * presence decides between the two. Buttons call the panel and its models, whose changed state is
 * then drawn here. Refreshing and downloading are switched off during editing, and the text is
 * locked while it is being saved.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet, TextInput, View } from 'react-native';
import { getPreviewFileType } from '@/files/fileTypes';
import { FilePreview } from '@/files/preview/FilePreview';
import { NewerVersionLine } from '@/files/preview/NewerVersionLine';
import { PreviewToolbar } from '@/files/preview/PreviewToolbar';
import { isLoading } from '@/files/preview/shownFile';
import { getParentDirectoryPath } from '@/machines/directory/directoryPaths';
import { AboveKeyboard } from '@/ui/frame/AboveKeyboard';
import { Button } from '@/ui/input/Button';
import { Text } from '@/ui/Text';
import { monospace } from '@/ui/theme/monospace';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModelState } from '@/ui/useModel';
import { fieldText } from './edit/editedText';
import type { PanelViewProps } from './FolderView';
import { type FilePreviewActionId, getFilePreviewActionIds } from './headerActions';
import { PanelAction, type PanelActionProps } from './PanelAction';
import { PanelHeader } from './PanelHeader';

export function PreviewView({ panel, fullscreen, notice, onClose }: PanelViewProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { preview, downloads, editor } = panel;
  const shown = useModelState(preview);
  const { file, content, data, reading, error } = shown;
  const { text, busy, isOutdated } = useModelState(editor);
  // Without an open file this compares with undefined. The hook has to run all the same, because
  // the early return comes after it.
  const isReferenced = useModelState(panel.references, (referenced) => referenced === file?.path);
  // This has to stay below the hooks: React needs the same hooks on every render, whether a file
  // is open or not. The code after it can rely on `file`.
  if (!file) return null;

  // An empty draft is still a draft. A test for truthiness would close the editor as soon as the
  // person deletes the whole text.
  const isEditing = text !== null;
  const isSaving = busy === 'saving';
  // A markdown file counts as such once its content is there. During editing it counts even
  // without content, so that the header's actions don't change if the content goes missing under
  // the draft.
  const isMarkdown =
    getPreviewFileType(file.name) === 'markdown' && (isEditing || content !== null);
  // The record type demands an entry for each action ID, while `getFilePreviewActionIds` picks
  // which ones are shown and in what order. Anything that makes the editor busy disables both
  // `edit` and `refresh`, so neither can start in the middle of reading or saving.
  const actions: Record<FilePreviewActionId, PanelActionProps> = {
    edit: {
      icon: isEditing ? 'eye-outline' : 'create-outline',
      label: t(isEditing ? 'preview_mode' : 'edit_markdown'),
      active: isEditing,
      busy: busy === 'reading',
      disabled: busy !== null,
      onPress: panel.toggleEditing,
    },
    'insert-ref': {
      icon: isReferenced ? 'checkmark' : 'at',
      label: t('insert_ref'),
      on: isReferenced,
      disabled: isReferenced,
      onPress: () => panel.references.insert(file.path),
    },
    refresh: {
      icon: 'refresh',
      label: t('refresh'),
      busy: reading,
      disabled: isEditing || busy !== null,
      onPress: preview.refresh,
    },
    download: {
      icon: 'download-outline',
      label: t('download'),
      // The downloaded copy would lack the unsaved text.
      disabled: isEditing,
      onPress: () => downloads.downloadOpenFile(file),
    },
    close: { icon: 'close', label: t('close'), onPress: onClose },
  };

  // The view fills its parent with an opaque background and so hides what lies beneath. A doubt
  // about the shown version goes before a read error in the line under the header. Outside
  // editing, the error goes to `FilePreview` instead. That has the path as its key, so another
  // file starts with a fresh preview, while a new target line in the same file just updates it.
  return (
    <View style={styles.view} testID="file-browser-preview">
      <PanelHeader
        title={file.name}
        path={getParentDirectoryPath(file.path)}
        onBack={panel.closeFile}
      >
        {getFilePreviewActionIds(fullscreen, isMarkdown, panel.mayChange).map((id) => {
          // The test ID follows from the action's ID, so `insert-ref` becomes
          // `file-preview-insert-ref`. Renaming an ID changes what tests have to look for.
          const action = { ...actions[id], testID: `file-preview-${id}` };
          return id === 'download' ? (
            <DownloadAction key={id} {...action} panel={panel} path={file.path} />
          ) : (
            <PanelAction key={id} {...action} />
          );
        })}
      </PanelHeader>
      {notice}
      <NewerVersionLine
        // The editor hides the place in which a failure to read the file is shown.
        text={shown.doubt || (isEditing ? error : '')}
        reading={reading}
        onPress={preview.refresh}
      />
      {isEditing && isOutdated && <PreviewToolbar label={t('file_changed_during_edit')} />}
      {isEditing ? (
        <AboveKeyboard style={styles.fill}>
          <View style={styles.toolbar}>
            <Text step="secondary" tone="secondary" style={styles.fill}>
              {t('markdown_editing')}
            </Text>
            <Button
              pill
              tone="plain"
              label={t('cancel')}
              disabled={isSaving}
              onPress={panel.toggleEditing}
            />
            <Button
              pill
              label={t('save')}
              busy={isSaving}
              busyLabel={t('saving')}
              onPress={editor.save}
              testID="file-preview-save-markdown"
            />
          </View>
          <TextInput
            multiline
            value={fieldText(text)}
            onChangeText={editor.change}
            readOnly={isSaving}
            accessibilityLabel={t('markdown_editing')}
            style={styles.text}
            testID="file-preview-draft"
          />
        </AboveKeyboard>
      ) : (
        <FilePreview
          key={file.path}
          filename={file.name}
          content={content}
          data={data}
          loading={isLoading(shown)}
          error={error}
          targetLine={file.line}
          targetEndLine={file.endLine}
          onResourcePress={panel.openLinkedResource}
        />
      )}
    </View>
  );
}

/**
 * `panel` and `path` are taken out before the rest is passed on, so `PanelAction` gets its own
 * props and nothing else.
 */
type DownloadProps = PanelActionProps & Pick<PanelViewProps, 'panel'> & { path: string };

/** A component of its own, so that a download's progress redraws only the button, not the file. */
function DownloadAction({ panel, path, ...action }: DownloadProps) {
  // The downloads model tracks one path at a time. While a different file is downloading, null
  // keeps the icon in place here instead of showing that file's percentage.
  const { downloadingPath, downloadPct } = useModelState(panel.downloads);
  return <PanelAction {...action} percent={downloadingPath === path ? downloadPct : null} />;
}

/**
 * Android centres the text of a tall multiline field vertically unless `textAlignVertical` says
 * otherwise, so a short draft would start in the middle.
 */
const useStyles = themedStyles((colors) => ({
  view: { ...StyleSheet.absoluteFill, backgroundColor: colors.bg },
  fill: { flex: 1 },
  text: {
    ...monospace,
    flex: 1,
    padding: 16,
    fontSize: 14,
    lineHeight: 22,
    color: colors.text,
    textAlignVertical: 'top',
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  toolbar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 16,
    paddingVertical: 8,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
    backgroundColor: colors.surface,
  },
}));
