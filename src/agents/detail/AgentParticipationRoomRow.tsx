/*
 * Draws one pressable row for an agent's session in a room. `useAgentRoom` combines the session
 * with the room's summary into the name, time, preview and mode, and the row only lays them out.
 * Navigation is left to the caller through `onPress`.
 */
import { Pressable, StyleSheet, View } from 'react-native';
import type { RoomSummary } from '@/model/room/room';
import { visibleName } from '@/model/text/visibleText';
import { RoomGroupAvatar } from '@/rooms/preview/RoomGroupAvatar';
import { RoomAgentStatusLabel } from '@/rooms/RoomAgentStatusLabel';
import { roomActivationModeToParticipation } from '@/rooms/roomMemberRules';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import type { AgentRoomSession } from './agentRooms';
import { useAgentRoom } from './useAgentRoom';

interface Props {
  /**
   * Its `room` is required, so the row has a room id even when the `room` prop is undefined.
   */
  session: AgentRoomSession;
  /** Undefined while the room is missing in the account's list of rooms. */
  room: RoomSummary | undefined;
  onPress: () => void;
}

/** A room in which an agent takes part, with the agent's work mode. */
export function AgentParticipationRoomRow({ session, room, onPress }: Props) {
  const styles = useStyles();
  // `room` may still be undefined here. The avatar then gets an empty member list, and the row
  // stays pressable.
  const { isAsking, name, time, preview, mode } = useAgentRoom(session, room);
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
      testID={`agent-room-${session.room.roomId}`}
    >
      <RoomGroupAvatar members={room?.avatarMembers ?? []} />
      <View style={styles.lines}>
        <View style={styles.line}>
          <Text numberOfLines={1} style={[styles.fill, styles.name]}>
            {visibleName(name)}
          </Text>
          <Text step="metadata" tone="muted">
            {time}
          </Text>
        </View>
        <View style={styles.line}>
          <Text step="secondary" tone="secondary" numberOfLines={1} style={styles.fill}>
            {preview}
          </Text>
          {/* Beside the mode, there would be too little room for "Approval needed". */}
          {!isAsking && (
            <RoomAgentStatusLabel participation={roomActivationModeToParticipation(mode)} />
          )}
        </View>
      </View>
    </Pressable>
  );
}

/**
 * The border belongs to `lines` and not to `row`, so the separator starts beside the avatar and
 * reaches the right edge. `fill` lets a long name or preview shrink to one cut-off line, while the
 * time or label next to it keeps its place.
 */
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
