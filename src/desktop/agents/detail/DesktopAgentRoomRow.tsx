import { useTranslation } from 'react-i18next';
import { Pressable, type PressableStateCallbackType, StyleSheet, View } from 'react-native';
import type { AgentRoomSession } from '@/agents/detail/agentRooms';
import { useAgentRoom } from '@/agents/detail/useAgentRoom';
import { resolveDesktopRoomListPreview } from '@/desktop/rooms/list/resolveDesktopRoomListPreview';
import type { RoomSummary } from '@/model/room/room';
import { visibleName } from '@/model/text/visibleText';
import { RoomGroupAvatar } from '@/rooms/preview/RoomGroupAvatar';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  session: AgentRoomSession;
  /** Missing if the account's list of rooms does not contain the room. */
  room: RoomSummary | undefined;
  selected: boolean;
  showSeparator: boolean;
  onPress(): void;
}

/** A room in which an agent takes part, with the agent's work mode there. */
export function DesktopAgentRoomRow({ session, room, selected, showSeparator, onPress }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { name, time, preview, mode } = useAgentRoom(session, room, resolveDesktopRoomListPreview);
  // On a selected row, secondary text would have too little contrast.
  const quiet = selected ? 'primary' : 'secondary';
  return (
    <Pressable
      role="button"
      accessibilityLabel={name}
      aria-current={selected || undefined}
      onPress={onPress}
      style={({ hovered, pressed }: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.row,
        (hovered || pressed) && styles.highlighted,
        selected && styles.selected,
      ]}
      testID={`desktop-agent-room-${session.room.roomId}`}
    >
      <RoomGroupAvatar compact members={room?.avatarMembers ?? []} />
      <View style={styles.lines}>
        <View style={styles.line}>
          <Text step="desktop.sidebarRoomTitle" numberOfLines={1} style={styles.fill}>
            {visibleName(name)}
          </Text>
          <Text step="desktop.caption" tone={selected ? 'primary' : 'muted'}>
            {time}
          </Text>
        </View>
        <View style={styles.line}>
          <Text step="desktop.sidebarPreview" tone={quiet} numberOfLines={1} style={styles.fill}>
            {preview}
          </Text>
          <Text step="desktop.caption" tone={quiet}>
            {t(`agent_mode_compact_${mode}`)}
          </Text>
        </View>
      </View>
      {showSeparator && <View style={styles.separator} />}
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  row: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 8,
    borderRadius: desktopControlMetrics.radiusSmall,
    outlineColor: colors.brand,
    outlineOffset: -1,
  },
  highlighted: { backgroundColor: colors.surfaceHover },
  selected: { backgroundColor: colors.selectionBackground },
  lines: { flex: 1, minWidth: 0, gap: 2 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  fill: { flex: 1 },
  separator: {
    position: 'absolute',
    left: 53,
    right: 8,
    bottom: 0,
    height: StyleSheet.hairlineWidth,
    backgroundColor: colors.groupedSeparator,
  },
}));
