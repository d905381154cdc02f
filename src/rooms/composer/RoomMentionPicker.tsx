import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, StyleSheet, View } from 'react-native';
import type { RoomMember } from '@/model/room';
import { RoomAgentStatusLabel } from '@/rooms/RoomAgentStatusLabel';
import {
  filterRoomMemberGroups,
  getRoomMemberParticipation,
  groupRoomMembers,
} from '@/rooms/roomMemberRules';
import { RoomIdentityAvatar } from '@/ui/Avatar';
import { FloatingSheet } from '@/ui/FloatingSheet';
import { SearchField } from '@/ui/SearchField';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/themedStyles';

interface Props {
  visible: boolean;
  members: readonly RoomMember[];
  currentUserId: string | null;
  /** The picker does not close itself. */
  onSelect(member: RoomMember): void;
  onClose(): void;
  onDismiss?(): void;
}

/** Up to this height the list keeps its size during a search, so that the field does not jump. */
const STEADY_HEIGHT = 440;

/** A room's people, each with the agents that they have brought. */
export function RoomMentionPicker({ members, currentUserId, onSelect, ...sheet }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  const [search, setSearch] = useState('');
  const [wasVisible, setWasVisible] = useState(sheet.visible);
  if (wasVisible !== sheet.visible) {
    setWasVisible(sheet.visible);
    // Not on closing: the list would jump while it fades.
    if (sheet.visible) setSearch('');
  }
  const [minHeight, setMinHeight] = useState(0);
  const groups = useMemo(
    () => filterRoomMemberGroups(groupRoomMembers(members, currentUserId), search),
    [members, currentUserId, search],
  );

  return (
    <FloatingSheet
      {...sheet}
      title={t('spaces_mention_title')}
      header={
        <SearchField
          label={t('spaces_mention_search')}
          value={search}
          onChangeText={setSearch}
          testID="mention-search"
        />
      }
      testID="mention-picker"
    >
      <View
        onLayout={({ nativeEvent }) =>
          setMinHeight((held) => held || Math.min(nativeEvent.layout.height, STEADY_HEIGHT))
        }
        style={[styles.list, { minHeight }]}
      >
        {groups.map(({ human, agents }, index) => (
          <View key={human.id} style={index > 0 && styles.divided}>
            <MentionRow member={human} onSelect={onSelect} />
            {agents.map((agent) => (
              <View key={agent.id} style={styles.branch}>
                <View style={[styles.stem, agent === agents.at(-1) && styles.lastStem]} />
                <View style={styles.tick} />
                <MentionRow member={agent} onSelect={onSelect} />
              </View>
            ))}
          </View>
        ))}
        {groups.length === 0 && (
          <Text step="secondary" tone="secondary" centred style={styles.empty}>
            {t('spaces_mention_empty')}
          </Text>
        )}
      </View>
    </FloatingSheet>
  );
}

function MentionRow({ member, onSelect }: Pick<Props, 'onSelect'> & { member: RoomMember }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { displayAlias: name } = member;
  const isAgent = member.principalType === 'agent';
  const participation = getRoomMemberParticipation(member);
  const status = participation ? `，${t(`spaces_agent_status_${participation}`)}` : '';
  return (
    <Pressable
      role="button"
      accessibilityLabel={t('spaces_mention_member', { name }) + status}
      onPress={() => onSelect(member)}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
      testID={`mention-member-${member.id}`}
    >
      <RoomIdentityAvatar
        name={name}
        avatar={member.avatar}
        agent={isAgent}
        ownerAvatar={member.ownerAvatar}
        ownerName={member.ownerDisplayName}
        size={isAgent ? 36 : 42}
      />
      <View style={styles.words}>
        <View style={styles.name}>
          <Text numberOfLines={1} style={styles.alias}>
            {name}
          </Text>
          {isAgent && <Text tone="secondary">{'\u00a0· AI'}</Text>}
        </View>
        {participation && <RoomAgentStatusLabel participation={participation} />}
      </View>
    </Pressable>
  );
}

/** Beneath the middle of the person's picture. */
const STEM_LEFT = 33;

const useStyles = themedStyles((colors) => {
  const line = { position: 'absolute', left: STEM_LEFT, backgroundColor: colors.groupedSeparator } as const;
  return {
    list: { overflow: 'hidden', borderRadius: 14, backgroundColor: colors.groupedSurface },
    divided: { borderTopWidth: StyleSheet.hairlineWidth, borderColor: colors.groupedSeparator },
    branch: { paddingLeft: STEM_LEFT + 12 },
    stem: { ...line, top: 0, width: 1, height: '100%' },
    lastStem: { height: '50%' },
    tick: { ...line, top: '50%', width: 12, height: 1 },
    row: {
      minHeight: 58,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      paddingHorizontal: 12,
      paddingVertical: 6,
    },
    pressed: { backgroundColor: colors.surfaceHover },
    words: { flex: 1 },
    name: { flexDirection: 'row' },
    alias: { flexShrink: 1 },
    empty: { padding: 18 },
  };
});
