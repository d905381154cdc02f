import { useTranslation } from 'react-i18next';
import { FlatList, StyleSheet, View } from 'react-native';
import { visibleName } from '@/model/text/visibleText';
import { Button } from '@/ui/input/Button';
import { Row } from '@/ui/list/Row';
import { BottomSheet } from '@/ui/modal/BottomSheet';
import { LoadState } from '@/ui/status/LoadState';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { MiddleEllipsisText } from '@/ui/text/MiddleEllipsisText';
import { metrics } from '@/ui/theme/metrics';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useModel } from '@/ui/useModel';
import { canGoUp, FILE_SYSTEM_ROOTS_PATH, lastNameStart } from './directoryPaths';
import { canSelectDirectory, createDirectoryWalk, endsInBlank } from './directoryWalk';
import { walkedMachine } from './walkedMachine';

interface DirBrowserProps {
  machineId: string;
  /** The folder that is shown at first, "~" by default. The person can also open its parent folders. */
  initialPath?: string;
  /** Called with an absolute path. `onClose` is called next. */
  onSelect: (path: string) => void;
  onClose: () => void;
}

/** Lets the person pick a folder of a machine. The sheet is open as long as this component is mounted. */
export function DirBrowser({ machineId, initialPath, onSelect, onClose }: DirBrowserProps) {
  const styles = useStyles();
  const { t } = useTranslation();
  const [state, walk] = useModel(
    () => createDirectoryWalk(walkedMachine(machineId), initialPath),
    [machineId, initialPath],
  );
  const { path, folders, loading, error } = state;
  const title = path === FILE_SYSTEM_ROOTS_PATH ? t('fs_roots') : path;

  return (
    <BottomSheet
      isOpen
      onClose={onClose}
      title={title}
      headerTitle={<PathTitle path={title} />}
      headerLeft={<View style={styles.spinner}>{loading && <Spinner />}</View>}
      closeButtonStyle="icon"
      avoidKeyboard={false}
      scrolls={false}
      preferDialogOnWeb
      footer={
        <View style={[metrics.lastButtons, styles.footer]}>
          {endsInBlank(path) && (
            <Text step="metadata" tone="secondary" centred aria-live="polite">
              {t('dir_ends_in_blank')}
            </Text>
          )}
          <Button
            label={t('select_this_dir')}
            disabled={!canSelectDirectory(state)}
            onPress={() => {
              onSelect(path);
              onClose();
            }}
            testID="dir-browser-select"
          />
        </View>
      }
    >
      {error ? (
        <LoadState
          compact
          state="failed"
          text={error}
          onRetry={walk.retry}
          style={styles.error}
          testID="dir-browser-error"
        />
      ) : null}
      <View style={styles.rows}>
        <View style={styles.shifted}>
          {canGoUp(path) && (
            <Row
              icon="arrow-up"
              title={t('go_up')}
              chevron={false}
              disabled={loading}
              onPress={walk.goUp}
              testID="dir-browser-up"
            />
          )}
          <FlatList
            key={path}
            data={folders}
            keyExtractor={(folder) => folder.path}
            renderItem={({ item }) => (
              <Row
                icon="folder-outline"
                title={visibleName(item.name)}
                titleLines={1}
                accessibilityLabel={item.name}
                onPress={() => walk.open(item.path)}
                testID="dir-browser-folder"
              />
            )}
            ListEmptyComponent={
              loading || error ? null : (
                <LoadState state="empty" icon="folder-open-outline" text={t('no_subdirs')} />
              )
            }
            initialNumToRender={12}
            maxToRenderPerBatch={24}
            windowSize={9}
            contentContainerStyle={styles.folders}
          />
        </View>
      </View>
    </BottomSheet>
  );
}

/**
 * Shows the folder's name below the path that leads to it. These are two texts, because only iOS can
 * shorten a text of two lines in its middle.
 */
function PathTitle({ path }: { path: string }) {
  const styles = useStyles();
  // The last character is left out, because it can be a separator, as in "C:\".
  const cut = lastNameStart(path.slice(0, -1));
  return (
    <View accessible role="heading" style={styles.title} testID="dir-browser-path">
      {cut > 0 && (
        <MiddleEllipsisText step="metadata" tone="secondary" centred>
          {path.slice(0, cut)}
        </MiddleEllipsisText>
      )}
      <MiddleEllipsisText step="navigationTitle" centred>
        {path.slice(cut)}
      </MiddleEllipsisText>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  title: { maxWidth: '100%' },
  spinner: { width: 48, alignItems: 'center' },
  error: { margin: 16 },
  rows: { flex: 1, overflow: 'hidden' },
  // Moves the separator above the first row out of `rows`, which cuts it off.
  shifted: { flex: 1, marginTop: -StyleSheet.hairlineWidth },
  folders: { flexGrow: 1 },
  footer: {
    padding: 16,
    gap: 12,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.border,
  },
}));
