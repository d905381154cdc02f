import { type ReactNode, use, useCallback, useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { RoomWorkspaceActivityContext } from '@/chat/RoomWorkspaceActivityContext';
import { SelectionCountContext } from '@/desktop/chat/SelectionCountContext';
import {
  type OpenWorker,
  openWorker,
  uncoverSession,
  useOpenWorker,
} from '@/desktop/window/navigation/openWorkers';
import { RoomAgentModeContext } from '@/rooms/workspace/RoomAgentModeContext';
import { DesktopIconButton } from '@/ui/desktop/DesktopIconButton';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { focusTestId } from '@/ui/desktop/focusTestId';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  managerId: string;
  /** The manager's chat. While a worker's chat covers it, it stays mounted but counts as hidden. */
  renderSource(open: (worker: OpenWorker) => void): ReactNode;
  renderWorker(id: string): ReactNode;
}

/** A manager's chat. The chat of one of its workers can be opened in the same place. */
export function DesktopWorkerNavigation({ managerId, renderSource, renderWorker }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const isActive = use(RoomWorkspaceActivityContext);
  const worker = useOpenWorker(managerId);
  const open = useCallback((next: OpenWorker) => openWorker(managerId, next), [managerId]);
  useEffect(() => () => uncoverSession(managerId), [managerId]);
  return (
    <View style={styles.fill}>
      <View aria-hidden={!!worker} style={[styles.fill, worker && styles.hidden]}>
        <RoomWorkspaceActivityContext value={isActive && !worker}>
          {renderSource(open)}
        </RoomWorkspaceActivityContext>
      </View>
      {worker && (
        <View style={styles.fill} testID="desktop-worker">
          <View style={styles.header}>
            <DesktopIconButton
              icon="chevron-back"
              label={t('worker_back_to_manager')}
              onPress={() => {
                uncoverSession(managerId);
                focusTestId('chat-input');
              }}
              testID="desktop-worker-back"
            />
            <Text role="heading" step="desktop.windowTitle" numberOfLines={1} style={styles.title}>
              {worker.title}
            </Text>
          </View>
          {/* Both contexts are reset. A manager can be an agent in a room, but its workers are not in that
              room. */}
          <RoomAgentModeContext value={null}>
            <SelectionCountContext value={0}>{renderWorker(worker.id)}</SelectionCountContext>
          </RoomAgentModeContext>
        </View>
      )}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  fill: { flex: 1 },
  hidden: { display: 'none' },
  header: {
    height: desktopControlMetrics.headerHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingHorizontal: 8,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderColor: colors.groupedSeparator,
  },
  title: { flex: 1 },
}));
