import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import type { AgentSessionLink } from '@/model/agent/agent';
import type { RoomSummary } from '@/model/room/room';
import { formatSessionClockTime } from '@/model/text/clockLabel';
import { visibleName } from '@/model/text/visibleText';
import { RoomGroupAvatar } from '@/rooms/preview/RoomGroupAvatar';
import { formatAsSessionPreview, formatRoomPreview } from '@/rooms/preview/roomPreview';
import { useRoomPreviewMessage } from '@/rooms/preview/useRoomPreviewMessage';
import { RoomAgentStatusLabel } from '@/rooms/RoomAgentStatusLabel';
import { roomActivationModeToParticipation } from '@/rooms/roomMemberRules';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  session: Required<AgentSessionLink>;
  /** Missing while the account's list of rooms doesn't have it. */
  room: RoomSummary | undefined;
  onPress: () => void;
}

/** A group chat in which an agent takes part, and how. */
export function AgentParticipationRoomRow({ session, room, onPress }: Props) {
  const styles = useStyles();
  const { t, i18n } = useTranslation();
  const { roomId, roomName, status, activationMode } = session.room;
  const latest = useRoomPreviewMessage(roomId, room?.latestMessage);
  // Of a room that is not known yet, nobody can say that it is silent.
  const message = room && latest;
  const mode = status === 'paused' ? 'paused' : activationMode;
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
      testID={`agent-room-${roomId}`}
    >
      <RoomGroupAvatar members={room?.avatarMembers ?? []} />
      <View style={styles.lines}>
        <View style={styles.line}>
          <Text numberOfLines={1} style={[styles.fill, styles.name]}>
            {visibleName(room?.name || roomName || session.title)}
          </Text>
          <Text step="metadata" tone="muted">
            {formatSessionClockTime(message?.createdAt, i18n.language)}
          </Text>
        </View>
        <View style={styles.line}>
          <Text step="secondary" tone="secondary" numberOfLines={1} style={styles.fill}>
            {formatRoomPreview(message, t, formatAsSessionPreview)}
          </Text>
          <RoomAgentStatusLabel participation={roomActivationModeToParticipation(mode)} />
        </View>
      </View>
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingLeft: 16 },
  pressed: { backgroundColor: colors.surfaceHover },
  lines: {
    flex: 1,
    gap: 4,
    paddingVertical: 12,
    paddingRight: 16,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
  },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  fill: { flex: 1 },
  name: { fontWeight: '500' },
}));
