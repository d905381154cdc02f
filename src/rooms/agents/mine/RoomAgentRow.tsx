/*
 * Draws one of the user's agents as a swipeable row with avatar, name, participation status and a
 * trailing spinner or chevron. It keeps no state of its own: taps and the swipe action go to the
 * parent through callbacks, and two flags decide which of them are offered.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { RoomMember } from '@/model/room/room';
import { visibleName } from '@/model/text/visibleText';
import { isMemberDimmed, MemberAvatar } from '@/rooms/members/MemberAvatar';
import { RoomAgentStatusLabel } from '@/rooms/RoomAgentStatusLabel';
import { getRoomMemberParticipation } from '@/rooms/roomMemberRules';
import { Icon } from '@/ui/Icon';
import { SwipeRow } from '@/ui/list/SwipeRow';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  agent: RoomMember;
  /**
   * If false, the row only shows the agent: it has no press handler, no remove action and no
   * chevron.
   */
  editable: boolean;
  /**
   * True while this agent's removal is running. The row is then disabled, and the spinner takes
   * the place of the chevron even if `editable` is true.
   */
  removing: boolean;
  onOpenSettings(): void;
  onRemove(): void;
}

export function RoomAgentRow({ agent, editable, removing, onOpenSettings, onRemove }: Props) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { t } = useTranslation();
  // Can be empty; the status label is then left out and the name stands alone.
  const participation = getRoomMemberParticipation(agent);
  const label = t('spaces_remove_own_agent');
  return (
    <SwipeRow
      id={agent.id}
      disabled={!editable || removing}
      onPress={editable ? onOpenSettings : undefined}
      actions={editable ? [{ name: 'remove', label, destructive: true, onPress: onRemove }] : []}
      backgroundColor={colors.groupedSurface}
      style={styles.row}
      testID={`my-agent-${agent.agentIdentityId ?? agent.id}`}
    >
      <View style={styles.line} />
      <MemberAvatar member={agent} size={40} />
      <View style={styles.words}>
        <Text tone={isMemberDimmed(agent) ? 'secondary' : 'primary'} numberOfLines={1}>
          {visibleName(agent.displayAlias)}
        </Text>
        {participation && <RoomAgentStatusLabel participation={participation} />}
      </View>
      {removing ? (
        <Spinner />
      ) : (
        editable && <Icon name="chevron-forward" size={18} tone="tertiary" />
      )}
    </SwipeRow>
  );
}

/**
 * The separator starts at 68, which is 16 of padding, 40 of avatar and 12 of gap, so it lines up
 * with the name. Change it together with these values. It is positioned absolutely and so takes no
 * place among the row's items.
 */
const useStyles = themedStyles((colors) => ({
  row: {
    minHeight: 64,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 10,
  },
  line: {
    position: 'absolute',
    top: 0,
    left: 68,
    right: 0,
    height: StyleSheet.hairlineWidth,
    backgroundColor: colors.groupedSeparator,
  },
  words: { flex: 1, gap: 2 },
}));
