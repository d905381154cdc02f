import { useTranslation } from 'react-i18next';
import { Pressable, type PressableStateCallbackType, StyleSheet, View } from 'react-native';
import { resolveDesktopRoomListPreview } from '@/desktop/rooms/list/resolveDesktopRoomListPreview';
import type { RoomSummary } from '@/model/room/room';
import { formatSessionClockTime } from '@/model/text/clockLabel';
import { visibleName } from '@/model/text/visibleText';
import { RoomGroupAvatar } from '@/rooms/preview/RoomGroupAvatar';
import { formatAsSessionPreview, formatRoomPreview } from '@/rooms/preview/roomPreview';
import { useRoomPreviewMessage } from '@/rooms/preview/useRoomPreviewMessage';
import { desktopControlMetrics } from '@/ui/desktop/desktopTokens';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import type { AgentRoomSession } from './agentRooms';

interface Props {
  session: AgentRoomSession;
  /** Missing while the account's list of rooms doesn't have it. */
  room: RoomSummary | undefined;
  selected: boolean;
  showSeparator: boolean;
  onPress(): void;
}

/** A group chat in which an agent takes part, and how. */
export function DesktopAgentRoomRow({ session, room, selected, showSeparator, onPress }: Props) {
  const styles = useStyles();
  const { t, i18n } = useTranslation();
  const { roomId, roomName, status, activationMode } = session.room;
  const latest = useRoomPreviewMessage(roomId, room?.latestMessage, resolveDesktopRoomListPreview);
  // Of a room that is not known yet, nobody can say that it is silent.
  const message = room && latest;
  const name = room?.name || roomName;
  // Quieter words could hardly be read on the ground of a selection.
  const quiet = selected ? 'primary' : 'secondary';
  return (
    <Pressable
      role="button"
      accessibilityLabel={name}
      aria-current={selected || undefined}
      onPress={onPress}
      style={({ hovered, pressed }: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.row,
        (hovered || pressed) && styles.lit,
        selected && styles.selected,
      ]}
      testID={`desktop-agent-room-${roomId}`}
    >
      <RoomGroupAvatar compact members={room?.avatarMembers ?? []} />
      <View style={styles.lines}>
        <View style={styles.line}>
          <Text step="desktop.sidebarRoomTitle" numberOfLines={1} style={styles.fill}>
            {visibleName(name)}
          </Text>
          <Text step="desktop.caption" tone={selected ? 'primary' : 'muted'}>
            {formatSessionClockTime(message?.createdAt, i18n.language)}
          </Text>
        </View>
        <View style={styles.line}>
          <Text step="desktop.sidebarPreview" tone={quiet} numberOfLines={1} style={styles.fill}>
            {formatRoomPreview(message, t, formatAsSessionPreview)}
          </Text>
          <Text step="desktop.caption" tone={quiet}>
            {t(`agent_mode_compact_${status === 'paused' ? 'paused' : activationMode}`)}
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
  lit: { backgroundColor: colors.surfaceHover },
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
