import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { FilePreview } from '@/files/preview/FilePreview';
import { NewerVersionLine } from '@/files/preview/NewerVersionLine';
import { rejectionOf } from '@/files/project-fs/projectFsError';
import type { ProjectFsRejection } from '@/files/project-fs/projectFsProtocol';
import { folderOf } from '@/files/project-fs/projectPathClient';
import { describeFailure } from '@/i18n/describeFailure';
import type { PlainMessageKey } from '@/i18n/keys';
import { normalizeProjectMatchPath } from '@/model/project/projectGroups';
import { machineById, useMachinesStore } from '@/model/stores/machinesStore';
import { useProjectsStore } from '@/model/stores/projectsStore';
import { withoutTrailingSeparators } from '@/model/text/fileName';
import { joinFacts } from '@/model/text/joinFacts';
import { ownValue } from '@/model/value/ownValue';
import type { DesktopSavedFile } from '@/platform/desktopHost/files';
import { alert } from '@/platform/dialogs';
import { machineNameOf, projectTitle } from '@/projects/list/projectNames';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { DesktopIconButton } from '@/ui/desktop/DesktopIconButton';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { readsFile } from '@/ui/desktop/rowList';
import { keepsWindow, movesWindow } from '@/ui/desktop/windowDrag';
import { useEscapeKey } from '@/ui/modal/useModalFocus';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { MiddleEllipsisText } from '@/ui/text/MiddleEllipsisText';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useIsMounted } from '@/ui/useIsMounted';
import { useModelState } from '@/ui/useModel';
import { useDesktopProjectFilesController } from './DesktopProjectFilesController';
import type { ProjectFilePreview } from './projectFilesUi';

const FAILURES: Record<string, PlainMessageKey> = {
  permission_denied: 'project_files_permission',
  machine_offline: 'project_files_offline',
  entry_not_found: 'failure_no_such_file',
};

/** Shows the open file of a project, beside the workspace. Shows nothing if no file is open. */
export function DesktopProjectFilePreviewPanel() {
  const files = useDesktopProjectFilesController();
  const preview = useModelState(files, (state) => state.preview);
  return preview ? <Panel key={preview.projectId + preview.file.path} preview={preview} /> : null;
}

function Panel({ preview }: { preview: ProjectFilePreview }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const files = useDesktopProjectFilesController();
  const close = useRef<View>(null);
  const { projectId, file, requestId, content, data, loading, error } = preview;
  const isRead = (content ?? data) !== null;
  useEscapeKey(true, files.closePreview, { includeEditable: true });
  // biome-ignore lint/correctness/useExhaustiveDependencies(requestId): the pressed control may disappear
  useEffect(() => {
    const frame = requestAnimationFrame(() => close.current?.focus());
    return () => cancelAnimationFrame(frame);
  }, [requestId]);

  return (
    <View
      role="complementary"
      {...readsFile}
      accessibilityLabel={t('project_file_preview')}
      style={styles.panel}
      testID="project-file-preview-panel"
    >
      <View style={styles.header} {...movesWindow}>
        <View style={styles.title}>
          <MiddleEllipsisText step="desktop.windowTitle">{file.name}</MiddleEllipsisText>
          <Place projectId={projectId} path={file.path} />
        </View>
        <View {...keepsWindow}>
          <DesktopIconButton
            icon="close"
            label={t('close')}
            buttonRef={close}
            onPress={files.closePreview}
            testID="project-file-preview-close"
          />
        </View>
      </View>
      {isRead ? (
        <>
          <NewerVersionLine
            text={error ? t('file_may_have_changed') : ''}
            reading={loading}
            onPress={files.retryPreview}
          />
          <View style={styles.body}>
            <FilePreview
              filename={file.name}
              content={content}
              data={data}
              loading={false}
              error=""
            />
          </View>
          <Actions key={requestId} filename={file.name} />
        </>
      ) : error && !loading ? (
        <Failure error={error} onRetry={files.retryPreview} />
      ) : (
        <View style={styles.note}>
          <Spinner aria-hidden />
          <Text step="desktop.body" tone="secondary" aria-live="polite">
            {t('project_file_preview_loading')}
          </Text>
        </View>
      )}
    </View>
  );
}

/** The file's project and folder, because the file stays open beside the chats of other projects. */
function Place({ projectId, path }: { projectId: string; path: string }) {
  const project = useProjectsStore(({ projects }) => projects.find(({ id }) => id === projectId));
  const machines = useMachinesStore((state) => state.machines);
  if (!project) return null;
  const machineName = machineNameOf(project, machineById(project.machineId));
  const title = projectTitle(
    { ...project, dirName: project.displayName, machineName },
    machines.length,
  );
  const folder =
    withoutTrailingSeparators(normalizeProjectMatchPath(project.workDir)) + folderOf(path);
  return (
    <MiddleEllipsisText step="desktop.caption" tone="secondary">
      {joinFacts(title, folder)}
    </MiddleEllipsisText>
  );
}

function Failure({ error, onRetry }: { error: ProjectFsRejection; onRetry(): void }) {
  const styles = useStyles();
  const { t } = useTranslation();
  return (
    <View role="alert" style={styles.note}>
      <Text step="desktop.body" tone="secondary" centred>
        {t(ownValue(FAILURES, error.code) ?? 'project_file_preview_error')}
      </Text>
      {error.retryable && <DesktopMachineAction compact label={t('retry')} onPress={onRetry} />}
    </View>
  );
}

/** Saves the file on this computer. This goes on if the preview closes. A dialog then tells of a failure. */
function Actions({ filename }: { filename: string }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const files = useDesktopProjectFilesController();
  const [isBusy, setIsBusy] = useState(false);
  const [saved, setSaved] = useState<DesktopSavedFile | null>(null);
  const [error, setError] = useState('');
  const isMounted = useIsMounted();

  async function download(): Promise<void> {
    const isSignedIn = whileSameAccount();
    setIsBusy(true);
    setSaved(null);
    setError('');
    try {
      setSaved(await files.downloadPreview());
    } catch (failure) {
      const known = ownValue(FAILURES, rejectionOf(failure).code);
      const reason = known ? t(known) : describeFailure(failure, t('error_unknown'));
      const message = t('download_failed_with_reason', { name: filename, reason });
      if (isMounted()) setError(message);
      else if (isSignedIn()) alert('', message);
    } finally {
      setIsBusy(false);
    }
  }

  return (
    <View style={styles.actions}>
      <View style={styles.title}>
        <ErrorLine text={error} />
      </View>
      {saved?.canShowInFolder && (
        <DesktopMachineAction
          compact
          icon="folder-open-outline"
          label={t('desktop_show_in_folder')}
          onPress={() => saved.showInFolder().catch(() => setError(t('error_unknown')))}
        />
      )}
      <DesktopMachineAction
        compact
        icon="download-outline"
        label={t('download')}
        busy={isBusy}
        onPress={download}
        testID="project-file-preview-download"
      />
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  panel: {
    flex: 1,
    borderLeftWidth: StyleSheet.hairlineWidth,
    borderLeftColor: colors.groupedSeparator,
    backgroundColor: colors.bg,
  },
  header: {
    height: desktopControlMetrics.headerHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingLeft: 16,
    paddingRight: 6,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.groupedSeparator,
  },
  title: { flex: 1, minWidth: 0 },
  body: { flex: 1, minHeight: 0 },
  note: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12, padding: 24 },
  actions: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 12,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.groupedSeparator,
  },
}));
