import { View } from 'react-native';
import type { RoomMember } from '@/model/room/room';
import { RoomIdentityAvatar } from '@/ui/picture/Avatar';
import { themedStyles } from '@/ui/theme/themedStyles';
import { getRoomAvatarMetrics, getRoomAvatarRows } from './groupAvatarRules';

interface Props {
  members: readonly RoomMember[];
  compact?: boolean;
}

/** A room's picture, made of the pictures of its first members. */
export function RoomGroupAvatar({ members, compact = false }: Props) {
  const styles = useStyles();
  const size = compact ? 34 : 44;
  const rows = getRoomAvatarRows(members);
  const { grouped, padding, gap, tileSize } = getRoomAvatarMetrics(size, rows.flat().length);
  if (!grouped) {
    const only = rows[0]?.[0];
    return (
      <RoomIdentityAvatar name={only?.displayAlias ?? '?'} avatar={only?.avatar} size={size} />
    );
  }
  const borderRadius = Math.round(size * 0.08);
  return (
    <View aria-hidden style={[styles.frame, { width: size, height: size, padding, borderRadius }]}>
      <View style={[styles.tiles, { gap, borderRadius: borderRadius - padding }]}>
        {rows.map((row) => (
          <View key={row[0]?.id} style={[styles.row, { gap }]}>
            {row.map(({ id, displayAlias, avatar }) => (
              <RoomIdentityAvatar
                key={id}
                name={displayAlias}
                avatar={avatar}
                size={tileSize}
                variant="group-tile"
              />
            ))}
          </View>
        ))}
      </View>
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  frame: { backgroundColor: colors.avatarGroupBg },
  tiles: { flex: 1, justifyContent: 'center', overflow: 'hidden' },
  row: { flexDirection: 'row', justifyContent: 'center' },
}));
