/*
 * Draws the rows of a folder listing: one for a file or folder, with its buttons, and one for
 * going up. Both build on the same pressable name cell. A row keeps no state of its own. It picks
 * its selection, progress and reference mark out of the panel's models, and hands presses back to
 * the panel, which acts on them.
 */
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/ui/Icon';
import { hasKeyboard } from '@/ui/input/keyboard';
import { MiddleEllipsisText } from '@/ui/text/MiddleEllipsisText';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModelState } from '@/ui/useModel';
import type { FilePanelModel } from './filePanelModel';
import type { FileTreeNode } from './folderList';
import { PanelAction } from './PanelAction';

/**
 * The row style and the scroll arithmetic of the list in `FolderView` both use this number. A row
 * that grew beyond it would put the rows after it at wrong offsets.
 */
export const ROW_HEIGHT = 48;

interface Props extends FileTreeNode {
  index: number;
  panel: FilePanelModel;
}

/**
 * `memo` skips a redraw while the props stay the same, and the selectors below cut the shared
 * state down to values for this row. If the selection moves from row 3 to row 4, `isSelected`
 * changes in these two rows alone.
 */
export const FileRow = memo(function FileRow({ entry, depth, index, panel }: Props) {
  const { path, name, isDir } = entry;
  const styles = useStyles();
  const { t } = useTranslation();
  // The selection is a position in the list, not a path, so `index` has to be the row's place in
  // the rows that the list shows.
  const isSelected = useModelState(panel.list, ({ selected }) => selected === index);
  // A path without an ordinal counts as 0. The number ends up in the test ID of a file's download
  // button, while a folder's button uses its path.
  const ordinal = useModelState(panel.list, ({ fileOrdinals }) => fileOrdinals.get(path) ?? 0);
  const isReferenced = useModelState(panel.references, (referenced) => referenced === path);
  // While a folder is opened in the tree, its row shows 100 %, or 0 % once the folder is closed again.
  const treePct = useModelState(panel.list, ({ treeLoading, expanded }) =>
    treeLoading === path ? 100 * Number(expanded.has(path)) : null,
  );
  const downloadPct = useModelState(panel.downloads, (downloads) =>
    downloads.downloadingPath === path ? downloads.downloadPct : null,
  );

  // The indent grows by 12 per level and stops at 28: depth 2 gives 24, depth 3 would give 36 and
  // gets 28. Deep names thus keep their width. A download's percentage goes before that of opening
  // the folder, even at 0, because `??` passes over null but not over 0.
  return (
    <View style={[styles.row, isSelected && styles.selected]}>
      <RowName
        icon={isDir ? 'folder' : 'document-outline'}
        name={name}
        isFolder={isDir}
        indent={Math.min(depth * 12, 28)}
        onPress={() => panel.press(entry)}
        testID={`file-entry-${sanitizeTestIdPart(name)}`}
      />
      <PanelAction
        inRow
        icon="download-outline"
        label={t('file_action_download', { name })}
        percent={downloadPct ?? treePct}
        onPress={() => panel.download(entry)}
        testID={isDir ? `folder-download-${sanitizeTestIdPart(path)}` : `file-download-${ordinal}`}
      />
      {panel.mayChange && (
        <>
          <PanelAction
            inRow
            icon={isReferenced ? 'checkmark' : 'at'}
            label={t('file_action_reference', { name })}
            on={isReferenced}
            disabled={isReferenced}
            onPress={() => panel.references.insert(path)}
          />
          <PanelAction
            inRow
            icon="create-outline"
            label={t('file_action_rename', { name })}
            onPress={() => panel.rename(entry)}
          />
        </>
      )}
    </View>
  );
});

export function GoUpRow({ onPress }: { onPress: () => void }) {
  const { t } = useTranslation();
  return (
    <View style={useStyles().row}>
      <RowName icon="arrow-up" name={t('go_up')} onPress={onPress} testID="file-browser-up" />
    </View>
  );
}

interface RowNameProps {
  icon: IconName;
  name: string;
  isFolder?: boolean;
  indent?: number;
  onPress: () => void;
  testID: string;
}

/**
 * The indent is a margin outside the pressable area, so a press on the empty space to the left of
 * a nested name does nothing.
 */
function RowName({ icon, name, isFolder, indent = 0, onPress, testID }: RowNameProps) {
  const styles = useStyles();
  return (
    <Pressable
      role="button"
      onPress={onPress}
      testID={testID}
      style={({ pressed }) => [styles.name, { marginLeft: indent }, pressed && styles.pressed]}
    >
      <Icon name={icon} size={20} tone={isFolder ? 'brand' : 'secondary'} />
      <MiddleEllipsisText
        step="secondary"
        tone={isFolder ? 'primary' : 'secondary'}
        style={styles.words}
      >
        {name}
      </MiddleEllipsisText>
    </Pressable>
  );
}

/**
 * Each run of other characters becomes one hyphen, so at most one is left to cut at either end:
 * "My File (2).txt" gives "my-file-2-txt". A name without Latin letters or digits would end up
 * empty and becomes "file". Different names can share a result, as "a.b" and "a-b" do.
 */
const sanitizeTestIdPart = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '') || 'file';

/** On the phone this is always true, so `FileRow` doesn't ask. */
export const shouldShowFileRowActions = (row: {
  web: boolean;
  hovered: boolean;
  focusWithin: boolean;
}): boolean => !row.web || row.hovered || row.focusWithin;

const useStyles = themedStyles((colors) => ({
  row: {
    height: ROW_HEIGHT,
    flexDirection: 'row',
    paddingRight: 6,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
  },
  // Without a keyboard the selection never moves, so it is not highlighted.
  selected: { backgroundColor: hasKeyboard ? colors.selectionBackgroundInactive : colors.surface },
  name: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: 12, paddingLeft: 16 },
  pressed: { opacity: 0.4 },
  words: { flex: 1 },
}));
