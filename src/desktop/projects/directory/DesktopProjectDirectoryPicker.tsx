import { type RefObject, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  Pressable,
  type PressableStateCallbackType,
  ScrollView,
  type TextInput,
  useWindowDimensions,
  View,
} from 'react-native';
import {
  DIR_BROWSER_WEB_PAGE_SIZE,
  filterDirBrowserEntries,
  getVisibleDirBrowserEntries,
} from '@/machines/directory/directoryEntries';
import { canGoUp, FILE_SYSTEM_ROOTS_PATH } from '@/machines/directory/directoryPaths';
import {
  canSelectDirectory,
  createDirectoryWalk,
  endsInBlank,
} from '@/machines/directory/directoryWalk';
import { walkedMachine } from '@/machines/directory/walkedMachine';
import type { FsEntry } from '@/model/machine/fsListing';
import { visibleName } from '@/model/text/visibleText';
import { useAuthStore } from '@/service/sign-in/authStore';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { DesktopDialogButtons } from '@/ui/desktop/DesktopDialogButtons';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { holdFocusInRows, rowOf, rowsOfFolder, useFocusOnFirstRow } from '@/ui/desktop/rowList';
import { Icon } from '@/ui/Icon';
import { Field } from '@/ui/input/Field';
import { useTooltip } from '@/ui/input/useTooltip';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModel } from '@/ui/useModel';

interface Props {
  machineId: string;
  initialPath: string;
  returnFocusRef?: RefObject<object | null>;
  onSelect(path: string): void;
  onClose(): void;
}

/** A dialog in which the person goes through a machine's folders and chooses one. */
export function DesktopProjectDirectoryPicker({ machineId, initialPath, ...dialog }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { height } = useWindowDimensions();
  const search = useRef<TextInput>(null);
  const accountId = useAuthStore((state) => state.user?.id);
  // biome-ignore lint/correctness/useExhaustiveDependencies(accountId): another account must not see these folders
  const [state, walk] = useModel(
    () => createDirectoryWalk(walkedMachine(machineId), initialPath, { interrupts: true }),
    [accountId, machineId, initialPath],
  );
  const { path, loading, error } = state;
  const isRoots = path === FILE_SYSTEM_ROOTS_PATH;
  const place = isRoots ? t('fs_roots') : path;
  const placeLine = useTooltip(place);

  // When another folder opens, the search text and the number of shown folders are reset.
  const [{ folder, query, shown }, setView] = useState(firstView(path));
  if (folder !== path) setView(firstView(path));
  const matching = filterDirBrowserEntries(state.folders, query);
  const remaining = Math.max(0, matching.length - shown);
  const find = (text: string) => setView({ ...firstView(path), query: text });

  useFocusOnFirstRow(ROWS, loading ? null : path);

  function select(): void {
    walk.stop();
    dialog.onSelect(path);
    dialog.onClose();
  }

  return (
    <DesktopDialog
      title={t('select_this_dir')}
      initialFocusRef={search}
      returnFocusRef={dialog.returnFocusRef}
      onClose={dialog.onClose}
    >
      <View style={styles.content} testID="desktop-directory-picker">
        <View style={styles.line}>
          <DesktopMachineAction
            compact
            icon="home-outline"
            label={t('home_dir')}
            onPress={() => walk.open('~')}
          />
          <DesktopMachineAction
            compact
            icon="server-outline"
            label={t('fs_roots')}
            onPress={() => walk.open(FILE_SYSTEM_ROOTS_PATH)}
          />
          <DesktopMachineAction
            compact
            icon="arrow-up-outline"
            label={t('go_up')}
            disabled={isRoots || !canGoUp(path)}
            onPress={walk.goUp}
          />
          {loading && <Spinner size="small" />}
        </View>
        <View ref={placeLine}>
          <Text selectable numberOfLines={2} step="desktop.code" tone="secondary">
            {place}
          </Text>
        </View>
        {error ? (
          <View style={styles.line}>
            <View style={styles.words}>
              <ErrorLine text={error} />
            </View>
            <DesktopMachineAction compact label={t('retry')} onPress={walk.retry} />
          </View>
        ) : null}
        <Field
          ref={search}
          hidesLabel
          label={t('search_dirs')}
          placeholder={t('search_dirs')}
          value={query}
          onChangeText={find}
          autoCapitalize="none"
          autoCorrect={false}
          testID="desktop-directory-search"
        />
        <View style={styles.line}>
          <Text step="desktop.metadata" tone="secondary" aria-live="polite" style={styles.words}>
            {loading ? t('loading') : t('dir_result_count', { count: matching.length })}
          </Text>
          {query ? (
            <DesktopMachineAction compact label={t('clear_search')} onPress={() => find('')} />
          ) : null}
        </View>
        <ScrollView
          {...rowsOfFolder(ROWS)}
          style={[styles.list, { height: Math.min(280, height * 0.35) }]}
        >
          {getVisibleDirBrowserEntries(matching, shown).map((entry) => (
            <DirectoryRow
              key={entry.path}
              name={entry.name}
              path={entry.path}
              onPress={() => {
                holdFocusInRows(ROWS);
                walk.open(entry.path);
              }}
            />
          ))}
          {!loading && !error && matching.length === 0 && (
            <Text centred step="desktop.metadata" tone="secondary" style={styles.empty}>
              {t(query.trim() ? 'no_matching_dirs' : 'no_subdirs')}
            </Text>
          )}
          {remaining > 0 && (
            <DesktopMachineAction
              compact
              label={t('load_more_dirs', { count: Math.min(DIR_BROWSER_WEB_PAGE_SIZE, remaining) })}
              onPress={() =>
                setView((view) => ({ ...view, shown: view.shown + DIR_BROWSER_WEB_PAGE_SIZE }))
              }
            />
          )}
        </ScrollView>
        {endsInBlank(path) && (
          <Text step="desktop.metadata" tone="secondary" aria-live="polite">
            {t('dir_ends_in_blank')}
          </Text>
        )}
        <DesktopDialogButtons>
          <DesktopMachineAction compact label={t('cancel')} onPress={dialog.onClose} />
          <DesktopMachineAction
            compact
            primary
            label={t('select_this_dir')}
            disabled={!canSelectDirectory(state)}
            onPress={select}
            testID="desktop-directory-select"
          />
        </DesktopDialogButtons>
      </View>
    </DesktopDialog>
  );
}

const ROWS = 'directories';

const firstView = (folder: string) => ({ folder, query: '', shown: DIR_BROWSER_WEB_PAGE_SIZE });

function DirectoryRow({
  name,
  path,
  onPress,
}: Pick<FsEntry, 'name' | 'path'> & { onPress(): void }) {
  const styles = useStyles();
  const row = useTooltip(path);
  return (
    <Pressable
      {...rowOf(ROWS)}
      ref={row}
      role="button"
      accessibilityLabel={name}
      onPress={onPress}
      style={({ pressed, hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.row,
        (pressed || hovered) && styles.highlighted,
      ]}
    >
      <Icon name="folder-outline" size={desktopControlMetrics.compactIconGlyphSize} />
      <Text step="desktop.body" numberOfLines={1} style={styles.words}>
        {visibleName(name)}
      </Text>
      <Icon
        name="chevron-forward"
        size={desktopControlMetrics.compactIconGlyphSize}
        tone="tertiary"
      />
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  content: { gap: 10 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8, flexWrap: 'wrap' },
  words: { flex: 1, minWidth: 0 },
  list: {
    borderWidth: 1,
    borderColor: colors.groupedSeparator,
    borderRadius: desktopControlMetrics.radiusControl,
  },
  row: {
    minHeight: desktopControlMetrics.standardControlHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 10,
    outlineColor: colors.brand,
    outlineOffset: -2,
  },
  highlighted: { backgroundColor: colors.surfaceHover },
  empty: { padding: 24 },
}));
