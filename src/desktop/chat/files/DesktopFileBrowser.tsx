import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, type PressableStateCallbackType, ScrollView, View } from 'react-native';
import { canGoUp, getParentDirectoryPath } from '@/machines/directory/directoryPaths';
import { DesktopIconButton } from '@/ui/desktop/DesktopIconButton';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { focusTestId } from '@/ui/desktop/focusTestId';
import { holdFocusInRows, rowOf, rowsOfFolder, useFocusOnFirstRow } from '@/ui/desktop/rowList';
import { Icon } from '@/ui/Icon';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { MiddleEllipsisText } from '@/ui/text/MiddleEllipsisText';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModelState } from '@/ui/useModel';
import { DesktopFilesHeader } from './DesktopFilesHeader';
import type { DesktopSessionFileEntry } from './desktopSessionFiles';
import type { SessionFiles, SessionFilesState } from './sessionFiles';

export const fileRowTestId = (path: string) => `desktop-file-${path}`;

interface Props {
  files: SessionFiles;
  onClose(): void;
}

/** One folder of the session's machine. */
export function DesktopFileBrowser({ files, onClose }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const state = useModelState(files);
  const { path, floor, listingError } = state;
  useFocusOnFirstRow(ROWS, state.loading === 'folder' ? null : path);

  return (
    <View style={styles.browser} testID="desktop-files-browser">
      <DesktopFilesHeader
        title={t('project_files')}
        path={listingError ? state.requestedPath : path}
      >
        <DesktopIconButton
          icon="refresh"
          label={t('refresh')}
          disabled={state.loading !== null}
          onPress={() => void files.list(path)}
          testID="desktop-files-refresh"
        />
        <DesktopIconButton
          icon="close"
          label={t('close')}
          onPress={onClose}
          testID="desktop-files-close"
        />
      </DesktopFilesHeader>
      <View {...rowsOfFolder(ROWS)} style={styles.folder} testID="desktop-files-folder">
        {canGoUp(path) && path !== floor && (
          <Pressable
            role="button"
            accessibilityLabel={t('back')}
            onPress={() => goTo(files, getParentDirectoryPath(path))}
            style={(press) => [styles.row, styles.up, isHighlighted(press) && styles.highlighted]}
            testID="desktop-files-up"
          >
            <Icon name="chevron-back" size={16} tone="secondary" />
            <MiddleEllipsisText step="desktop.metadata" tone="secondary">
              {getParentDirectoryPath(path)}
            </MiddleEllipsisText>
          </Pressable>
        )}
        <Folder files={files} state={state} />
      </View>
      <Text step="desktop.caption" tone="muted" numberOfLines={2} style={styles.hint}>
        {t('desktop_file_scope_hint')}
      </Text>
    </View>
  );
}

const ROWS = 'session-files';

function goTo(files: SessionFiles, folder: string): void {
  holdFocusInRows(ROWS);
  void files.list(folder);
}

function Folder({ files, state }: { files: SessionFiles; state: SessionFilesState }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { entries, loading, listingError } = state;
  if (listingError) {
    return (
      <View style={styles.note}>
        <Text role="alert" step="desktop.body" tone="secondary" centred>
          {listingError}
        </Text>
        <DesktopMachineAction compact label={t('retry')} onPress={() => void files.retry()} />
      </View>
    );
  }
  if (loading === 'folder') {
    return (
      <View style={styles.note}>
        <Spinner />
      </View>
    );
  }
  return (
    <ScrollView contentContainerStyle={styles.list}>
      {entries.length === 0 && (
        <View style={styles.note}>
          <Text step="desktop.body" tone="secondary" centred>
            {t('no_files')}
          </Text>
        </View>
      )}
      {entries.map((entry) => (
        <DesktopFileRow key={entry.path} files={files} entry={entry} />
      ))}
      {state.nextCursor !== null && (
        <View style={styles.more}>
          <DesktopMachineAction
            compact
            label={t('more')}
            busy={loading === 'more'}
            onPress={files.showMore}
            testID="desktop-files-more"
          />
        </View>
      )}
    </ScrollView>
  );
}

interface RowProps {
  files: SessionFiles;
  entry: DesktopSessionFileEntry;
}

const isHighlighted = ({ pressed, hovered }: PressableStateCallbackType & { hovered?: boolean }) =>
  pressed || hovered;

function dateOf({ modifiedAt }: DesktopSessionFileEntry, language: string): string {
  const date = new Date(modifiedAt ?? Number.NaN);
  return Number.isNaN(date.getTime()) ? '' : date.toLocaleDateString(language);
}

const DesktopFileRow = memo(function DesktopFileRow({ files, entry }: RowProps) {
  const styles = useStyles();
  const { i18n } = useTranslation();
  const { name, path, isDir } = entry;

  function open(): void {
    if (isDir) {
      goTo(files, path);
    } else {
      void files.open({ name, path });
      focusTestId('desktop-file-back');
    }
  }

  return (
    <Pressable
      {...rowOf(ROWS)}
      role="button"
      accessibilityLabel={path}
      onPress={open}
      style={(press) => [styles.row, isHighlighted(press) && styles.highlighted]}
      testID={fileRowTestId(path)}
    >
      <Icon
        name={isDir ? 'folder-outline' : 'document-outline'}
        size={desktopControlMetrics.compactIconGlyphSize}
        tone={isDir ? 'brand' : 'secondary'}
      />
      <View style={styles.name}>
        <MiddleEllipsisText step="desktop.sidebarItem">{name}</MiddleEllipsisText>
      </View>
      <Text step="desktop.caption" tone="muted">
        {dateOf(entry, i18n.language)}
      </Text>
      <Icon name="chevron-forward" size={14} tone="tertiary" />
    </Pressable>
  );
});

const useStyles = themedStyles((colors) => ({
  browser: { flex: 1 },
  folder: { flex: 1, outlineStyle: 'solid', outlineWidth: 0 },
  list: { flexGrow: 1, padding: 6 },
  row: {
    minHeight: desktopControlMetrics.standardControlHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 10,
    borderRadius: desktopControlMetrics.radiusSmall,
    outlineColor: colors.brand,
    outlineOffset: -1,
  },
  up: { marginHorizontal: 6, marginTop: 6 },
  highlighted: { backgroundColor: colors.surfaceHover },
  name: { flex: 1, minWidth: 0, flexDirection: 'row' },
  note: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12, padding: 24 },
  more: { alignItems: 'center', padding: 8 },
  hint: { paddingHorizontal: 16, paddingVertical: 8 },
}));
