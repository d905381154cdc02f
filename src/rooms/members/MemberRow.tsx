import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import type { RoomMember } from '@/model/room/room';
import { visibleName } from '@/model/text/visibleText';
import { RoomAgentStatusLabel } from '@/rooms/RoomAgentStatusLabel';
import { getRoomMemberParticipation } from '@/rooms/roomMemberRules';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { Spinner } from '@/ui/status/Spinner';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { isMemberDimmed, MemberAvatar } from './MemberAvatar';

interface Props {
  member: RoomMember;
  /**
   * Whether the member is its person's last agent. The line that connects a person with their
   * agents ends there.
   */
  isLast?: boolean;
  isRemoving?: boolean;
  isHighlighted?: boolean;
  onOpen(): void;
  /** Without this, the row has no button to remove the member. */
  onRemove?: () => void;
  /** The label for screen readers, if pressing the row does not open the profile. */
  label?: string;
  personSize?: number;
  testID?: string;
}

export function MemberRow({ member, isLast, isRemoving, onOpen, onRemove, ...look }: Props) {
  const { personSize = 38, testID = 'room-member', isHighlighted } = look;
  const { t } = useTranslation();
  const styles = useStyles();
  const { displayAlias: name } = member;
  const isAgent = member.principalType === 'agent';
  const participation = getRoomMemberParticipation(member);
  const label = participation
    ? t('spaces_agent_status_accessibility', {
        name,
        status: t(`spaces_agent_status_${participation}`),
      })
    : t('spaces_view_member_profile', { name });

  return (
    <View style={[styles.row, !isAgent && styles.parted]} testID={testID}>
      <Pressable
        role="button"
        accessibilityLabel={look.label ?? label}
        onPress={onOpen}
        style={({ pressed }) => [
          styles.member,
          isAgent && styles.agent,
          onRemove && styles.beforeButton,
          isHighlighted && styles.highlighted,
          pressed && styles.pressed,
        ]}
      >
        {isAgent && (
          <>
            <View style={[styles.stem, isLast && styles.lastStem]} />
            <View style={styles.tick} />
          </>
        )}
        <MemberAvatar member={member} size={isAgent ? 36 : personSize} />
        <View style={styles.words}>
          <View style={styles.nameLine}>
            <Text
              numberOfLines={1}
              tone={isMemberDimmed(member) ? 'secondary' : 'primary'}
              style={styles.name}
            >
              {visibleName(name)}
            </Text>
            {isAgent && (
              <Text tone="secondary" style={styles.kind}>
                {'\u00a0·\u00a0AI'}
              </Text>
            )}
          </View>
          {participation && <RoomAgentStatusLabel participation={participation} />}
        </View>
      </Pressable>
      {onRemove && (
        <View style={styles.end}>
          {isRemoving ? (
            <Spinner />
          ) : (
            <HeaderIconButton
              destructive
              icon="remove-circle-outline"
              label={t('spaces_member_remove')}
              accessibilityHint={name}
              onPress={onRemove}
              testID="room-member-remove"
            />
          )}
        </View>
      )}
    </View>
  );
}

/** The horizontal middle of a person's picture, where the line to the agents begins. */
const STEM_LEFT = 35;

const useStyles = themedStyles((colors) => {
  const line = {
    position: 'absolute',
    left: STEM_LEFT,
    backgroundColor: colors.groupedSeparator,
  } as const;
  return {
    row: { flexDirection: 'row', alignItems: 'center' },
    parted: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.groupedSeparator },
    member: {
      flex: 1,
      minHeight: 58,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      paddingHorizontal: 16,
      paddingVertical: 8,
      outlineOffset: -2,
    },
    agent: { paddingLeft: STEM_LEFT + 21 },
    beforeButton: { paddingRight: 0 },
    highlighted: { backgroundColor: colors.brandLight },
    pressed: { backgroundColor: colors.surfaceHover },
    stem: { ...line, top: 0, bottom: 0, width: 1 },
    lastStem: { bottom: '50%' },
    tick: { ...line, top: '50%', width: 14, height: 1 },
    words: { flex: 1, gap: 2 },
    nameLine: { flexDirection: 'row' },
    name: { flexShrink: 1 },
    kind: { flexShrink: 0 },
    end: { width: 52, alignItems: 'center' },
  };
});
