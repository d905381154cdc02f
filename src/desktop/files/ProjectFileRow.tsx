import { useTranslation } from 'react-i18next';
import { Pressable, type PressableStateCallbackType, View } from 'react-native';
import { getPreviewFileType } from '@/files/fileTypes';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { rowOf } from '@/ui/desktop/rowList';
import { Icon, type IconName } from '@/ui/Icon';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { MiddleEllipsisText } from '@/ui/text/MiddleEllipsisText';
import { themedStyles } from '@/ui/theme/themedStyles';
import { useDesktopProjectFilesController } from './DesktopProjectFilesController';
import type { FileRowStatus, ProjectFileSidebarRow } from './projectFilesUi';

const STATUS_TEXTS = {
  unavailable: 'error',
  offline: 'project_files_offline',
  permission: 'project_files_permission',
  loading: 'loading',
  error: 'error',
  empty: 'empty_dir',
} as const satisfies Record<FileRowStatus, string>;

const INDENT = 14;
const indentOf = (depth: number) => ({ paddingLeft: 32 + (depth - 1) * INDENT });

interface Props {
  row: ProjectFileSidebarRow;
  machineId: string;
}

/** One row of a project's files in the sidebar. */
export function ProjectFileRow({ row, machineId }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const files = useDesktopProjectFilesController();
  const target = { projectId: row.projectId, machineId };
  const testID = `project-file-${row.key}`;
  const list = `files-${row.projectId}`;

  switch (row.kind) {
    case 'toggle':
      return (
        <View style={styles.heading}>
          <Line
            list={list}
            icon={row.expanded ? 'chevron-down' : 'chevron-forward'}
            label={t('project_files')}
            muted
            expanded={row.expanded}
            onPress={() => files.toggleFiles(target)}
            testID={testID}
          />
          {row.expanded && (
            <Pressable
              role="button"
              accessibilityLabel={t('refresh')}
              onPress={() => files.refresh(target)}
              style={styles.refresh}
              testID={`${testID}-refresh`}
            >
              <Icon name="refresh" size={14} tone="secondary" />
            </Pressable>
          )}
        </View>
      );
    case 'entry': {
      const { entry, depth } = row;
      const isFolder = entry.kind === 'directory';
      return (
        <Line
          list={list}
          icon={
            isFolder ? (row.expanded ? 'folder-open-outline' : 'folder-outline') : iconOf(entry)
          }
          label={entry.name}
          depth={depth}
          expanded={isFolder ? row.expanded : undefined}
          selected={row.selected}
          disabled={!isFolder && entry.kind !== 'file'}
          onPress={() =>
            isFolder
              ? files.toggleDirectory(target, entry.path)
              : void files.openFile(target, entry, testID)
          }
          testID={testID}
        />
      );
    }
    case 'more':
      return (
        <Line
          list={list}
          label={t(row.loading ? 'loading' : 'more')}
          depth={row.depth}
          muted
          disabled={row.loading}
          onPress={() => files.loadMore(target, row.path)}
          testID={testID}
        />
      );
    case 'status':
      return (
        <View style={[styles.status, indentOf(row.depth)]} testID={testID}>
          {row.status === 'loading' && <Spinner aria-hidden size="small" />}
          <Text step="desktop.metadata" tone="muted" aria-live="polite" style={styles.name}>
            {t(STATUS_TEXTS[row.status])}
          </Text>
          {row.retryable && (
            <Pressable
              role="button"
              onPress={() => files.retry(target, row.target)}
              style={styles.retry}
              testID={`${testID}-retry`}
            >
              <Text step="desktop.control" tone="brand">
                {t('retry')}
              </Text>
            </Pressable>
          )}
        </View>
      );
  }
}

const iconOf = ({ name }: { name: string }): IconName =>
  getPreviewFileType(name) === 'image' ? 'image-outline' : 'document-outline';

interface LineProps {
  /** The arrow keys move between the rows that have the same list name. */
  list: string;
  label: string;
  icon?: IconName;
  depth?: number;
  muted?: boolean;
  expanded?: boolean;
  selected?: boolean;
  disabled?: boolean;
  onPress(): void;
  testID: string;
}

function Line({ label, icon, depth = 1, muted, expanded, selected, list, ...button }: LineProps) {
  const styles = useStyles();
  return (
    <Pressable
      {...button}
      {...rowOf(list)}
      role="button"
      accessibilityLabel={label}
      aria-expanded={expanded}
      aria-current={selected || undefined}
      style={({ hovered, pressed }: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.line,
        indentOf(depth),
        (hovered || pressed) && styles.highlighted,
        selected && styles.selected,
        button.disabled && styles.disabled,
      ]}
    >
      {icon && (
        <Icon name={icon} size={desktopControlMetrics.compactIconGlyphSize} tone="secondary" />
      )}
      <MiddleEllipsisText
        step={muted ? 'desktop.metadata' : 'desktop.sidebarItem'}
        tone={muted ? 'secondary' : 'primary'}
      >
        {label}
      </MiddleEllipsisText>
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  heading: { flexDirection: 'row', alignItems: 'center' },
  line: {
    flex: 1,
    minHeight: desktopControlMetrics.compactControlHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    marginHorizontal: 8,
    paddingRight: 8,
    borderRadius: desktopControlMetrics.radiusSmall,
    outlineColor: colors.brand,
    outlineOffset: -1,
  },
  highlighted: { backgroundColor: colors.surfaceHover },
  selected: { backgroundColor: colors.selectionBackground },
  disabled: { opacity: 0.55 },
  name: { flex: 1, minWidth: 0 },
  refresh: {
    width: desktopControlMetrics.compactControlHeight,
    height: desktopControlMetrics.compactControlHeight,
    alignItems: 'center',
    justifyContent: 'center',
    marginRight: 8,
    borderRadius: desktopControlMetrics.radiusSmall,
    outlineColor: colors.brand,
  },
  status: {
    minHeight: desktopControlMetrics.compactControlHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    marginHorizontal: 8,
    paddingVertical: 4,
  },
  retry: { paddingHorizontal: 8, paddingVertical: 6, outlineColor: colors.brand },
}));
