/*
 * Shows the folder that the panel's list model has open: header with actions, notices, upload
 * progress, the row for going up, and the entries. The models own the state, and buttons and keys
 * call their methods, after which the new state is drawn. Two refs hold what scrolling needs, the
 * list and its measured height. The selected row is brought into view when the selection changes
 * and again when the content changes its size.
 */
import { useIsFocused } from 'expo-router';
import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { FlatList, StyleSheet, View } from 'react-native';
import { canGoUp, FILE_SYSTEM_ROOTS_PATH } from '@/machines/directory/directoryPaths';
import { AccessibleButton } from '@/ui/input/AccessibleButton';
import { useKeyboardShortcut } from '@/ui/input/useKeyboardShortcut';
import { Notice } from '@/ui/status/Notice';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { useModelState } from '@/ui/useModel';
import { FileRow, GoUpRow, ROW_HEIGHT } from './FileRow';
import type { FilePanelModel } from './filePanelModel';
import type { FileTreeNode } from './folderList';
import { type FileDrawerActionId, getFileDrawerActionIds } from './headerActions';
import { NoticeBar } from './NoticeBar';
import { PanelAction, type PanelActionProps } from './PanelAction';
import { PanelHeader } from './PanelHeader';

/**
 * `PreviewView` takes the same props, so a change here affects both views.
 */
export interface PanelViewProps {
  panel: FilePanelModel;
  /**
   * Adds a back button that closes the panel, and helps to decide which actions the header gets.
   */
  fullscreen: boolean;
  notice: ReactNode;
  onClose: () => void;
}

/**
 * `isCovered` switches off the keys while something lies over the folder, so that they don't move
 * a selection that is out of sight.
 */
type Props = PanelViewProps & { isCovered: boolean };

export function FolderView({ panel, fullscreen, notice, onClose, isCovered }: Props) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const { list } = panel;
  // Read without a selector, so this component follows the whole list state. The rows pick out
  // their own parts of it.
  const { path, home, rows, loading, error, showHidden, treeMode, selected } = useModelState(list);
  const uploadPct = useModelState(panel.uploads, (state) => state.uploadPct);
  const uploadLabel = useModelState(panel.uploads, (state) => state.uploadLabel);

  // The hook stands first in the condition because it has to run on every render. Behind
  // `!isCovered &&` it would be skipped at times, which React forbids.
  const getsKeys = useIsFocused() && !isCovered;
  useKeyboardShortcut({ key: 'j' }, getsKeys, () => list.moveSelection(1));
  useKeyboardShortcut({ key: 'arrowdown' }, getsKeys, () => list.moveSelection(1));
  useKeyboardShortcut({ key: 'k' }, getsKeys, () => list.moveSelection(-1));
  useKeyboardShortcut({ key: 'arrowup' }, getsKeys, () => list.moveSelection(-1));

  const scroller = useRef<FlatList<FileTreeNode>>(null);
  // A ref, because a new height needs no redraw. Until the layout is known it equals one row,
  // which makes `above` 0 and puts the selected row at the top.
  const height = useRef(ROW_HEIGHT);
  // Scrolls the selected row to the middle. In a list 600 high, `above` is (600 - 48) / 2 = 276,
  // so row 10 scrolls to 480 - 276 = 204. Row 3 would give 144 - 276 = -132 and is held at 0. As
  // an effect event it reads the latest `selected` even if an older render set up the call.
  const showSelected = useEffectEvent((animated: boolean) => {
    const above = (height.current - ROW_HEIGHT) / 2;
    const offset = Math.max(0, selected * ROW_HEIGHT - above);
    scroller.current?.scrollToOffset({ offset, animated });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies(selected): scrolls to each newly selected row
  useEffect(() => showSelected(true), [selected]);

  // Files are uploaded by dropping them. The upload buttons can't be pressed, but the first shows the
  // progress.
  const actions: Record<FileDrawerActionId, PanelActionProps | false> = {
    upload: { icon: 'cloud-upload-outline', label: t('attach_file'), percent: uploadPct },
    'upload-folder': uploadPct === null && {
      icon: 'folder-outline',
      adds: true,
      label: t('upload_folder'),
    },
    tree: { icon: 'list', label: t('tree_view'), on: treeMode, onPress: list.toggleTree },
    refresh: {
      icon: 'refresh',
      label: t('refresh'),
      active: loading,
      disabled: loading,
      onPress: list.reload,
      testID: 'file-browser-refresh',
    },
    'toggle-hidden': {
      icon: showHidden ? 'eye-outline' : 'eye-off-outline',
      label: t(showHidden ? 'hide_hidden_files' : 'show_hidden_files'),
      active: showHidden,
      onPress: list.toggleHidden,
      testID: 'file-browser-toggle-hidden',
    },
    close: { icon: 'close', label: t('close'), onPress: onClose },
  };

  // The list has the path as its key, so another folder starts with a new list instead of the old
  // scroll position. Rows that are already there stay visible while the folder is loading or after
  // an error. The notice for an empty folder needs a known path, no loading and no error, or it
  // would claim emptiness too early. An action that is `false` is left out of the header.
  return (
    <>
      <PanelHeader
        title={t('file_browser')}
        mark={loading && <Spinner />}
        path={path === FILE_SYSTEM_ROOTS_PATH ? t('fs_roots') : path}
        onBack={fullscreen ? onClose : undefined}
      >
        {getFileDrawerActionIds(fullscreen, panel.mayChange).map(
          (id) => actions[id] && <PanelAction key={id} {...actions[id]} />,
        )}
      </PanelHeader>
      {notice}
      {uploadPct !== null && (
        <>
          {uploadLabel ? <NoticeBar type="info" message={`${uploadLabel} ${uploadPct}%`} /> : null}
          <ProgressBar pct={uploadPct} color={colors.brand} />
        </>
      )}
      {error ? (
        <NoticeBar type="error" message={error} testID="file-browser-error">
          <AccessibleButton onPress={list.reload} style={styles.retry}>
            <Text step="compactAction" tone="brand">
              {t('retry')}
            </Text>
          </AccessibleButton>
        </NoticeBar>
      ) : null}
      {/* People who may not change the files see nothing above the session's own folder. */}
      {canGoUp(path) && (panel.mayChange || path !== home) && <GoUpRow onPress={list.goUp} />}
      {rows.length > 0 ? (
        <FlatList
          key={path}
          ref={scroller}
          data={rows}
          keyExtractor={keyOf}
          renderItem={({ item, index }) => <FileRow {...item} index={index} panel={panel} />}
          getItemLayout={placeOf}
          onLayout={({ nativeEvent }) => {
            // Stored for the next scroll. A changed height alone doesn't move the list.
            height.current = nativeEvent.layout.height;
          }}
          onContentSizeChange={() => showSelected(false)}
          initialNumToRender={18}
          windowSize={7}
          keyboardShouldPersistTaps="handled"
        />
      ) : (
        path !== '' &&
        !loading &&
        !error && <Notice icon="folder-open-outline" text={t('empty_dir')} />
      )}
    </>
  );
}

/**
 * `pct` has to be between 0 and 100, since it serves both as the width in percent and as the value
 * for screen readers.
 */
function ProgressBar({ pct, color }: { pct: number; color: string }) {
  return (
    <View role="progressbar" aria-valuenow={pct} aria-valuemin={0} aria-valuemax={100}>
      <View style={[styles.progress, { width: `${pct}%`, backgroundColor: color }]} />
    </View>
  );
}

/**
 * The depth is part of the key, so a path that appears at two depths still gets two different
 * keys, such as `0:/a/b` and `1:/a/b`.
 */
const keyOf = ({ entry, depth }: FileTreeNode) => `${depth}:${entry.path}`;

/** All rows have the same height, so that no row is measured and a large folder opens fast. */
const placeOf = (_: unknown, index: number) => ({
  index,
  length: ROW_HEIGHT,
  offset: index * ROW_HEIGHT,
});

const styles = StyleSheet.create({
  progress: { height: 2, borderRadius: 1 },
  retry: { minHeight: 44, justifyContent: 'center', paddingHorizontal: 16 },
});
