import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { Pressable, type PressableStateCallbackType, ScrollView, View } from 'react-native';
import type { RoomMember } from '@/model/room/room';
import { visibleName } from '@/model/text/visibleText';
import { MemberAvatar } from '@/rooms/members/MemberAvatar';
import { RoomAgentStatusLabel } from '@/rooms/RoomAgentStatusLabel';
import { getRoomMemberParticipation } from '@/rooms/roomMemberRules';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { DESKTOP_MENTION_LIST_ID, desktopMentionOptionId } from './mentionList';

interface Props {
  items: readonly RoomMember[];
  /** Whether the room's members are still loading. */
  isLoading: boolean;
  activeIndex: number;
  onSelect(member: RoomMember): void;
}

/** Lists the members who can be mentioned, above the text field. The person can continue to type. */
export function DesktopRoomMentionPopover({ items, isLoading, activeIndex, onSelect }: Props) {
  const { t } = useTranslation();
  const styles = useStyles();
  const activeId = items[activeIndex]?.id;
  useEffect(() => {
    const row = activeId && document.getElementById(desktopMentionOptionId(activeId));
    if (row) row.scrollIntoView({ block: 'nearest' });
  }, [activeId]);

  return (
    <View {...keepsFocusInText} style={styles.panel} testID="desktop-room-mention-popover">
      <View style={styles.hint}>
        <Text step="desktop.caption" tone="secondary" numberOfLines={1}>
          {t('desktop_room_mention_hint')}
        </Text>
      </View>
      <ScrollView
        id={DESKTOP_MENTION_LIST_ID}
        role={'listbox' as 'list'}
        accessibilityLabel={t('spaces_mention_title')}
        keyboardShouldPersistTaps="always"
        contentContainerStyle={styles.list}
      >
        {items.map((member, index) => (
          <MentionOption
            key={member.id}
            member={member}
            active={index === activeIndex}
            onPress={() => onSelect(member)}
          />
        ))}
        {items.length === 0 && (
          <Text step="desktop.control" tone="secondary" centred style={styles.empty}>
            {t(isLoading ? 'loading' : 'spaces_mention_empty')}
          </Text>
        )}
      </ScrollView>
    </View>
  );
}

/** Keeps the focus in the text field during a click. Otherwise the list would close. */
const keepsFocusInText = {
  onMouseDown: (event: { preventDefault(): void }) => event.preventDefault(),
} as object;

interface OptionProps {
  member: RoomMember;
  active: boolean;
  onPress(): void;
}

function MentionOption({ member, active, onPress }: OptionProps) {
  const { t } = useTranslation();
  const styles = useStyles();
  const { id, displayAlias: name } = member;
  const isAgent = member.principalType === 'agent';
  const participation = getRoomMemberParticipation(member);
  const status = participation && t(`spaces_agent_status_${participation}`);
  return (
    <Pressable
      id={desktopMentionOptionId(id)}
      role="option"
      aria-selected={active}
      accessibilityLabel={
        status ? t('spaces_mention_agent', { name, status }) : t('spaces_mention_member', { name })
      }
      tabIndex={-1}
      onPress={onPress}
      style={({ pressed, hovered }: PressableStateCallbackType & { hovered?: boolean }) => [
        styles.option,
        isAgent && styles.agent,
        (pressed || hovered) && styles.highlighted,
        active && styles.active,
      ]}
    >
      <MemberAvatar member={member} size={24} />
      <Text step="desktop.body" numberOfLines={1} style={styles.name}>
        {visibleName(name)}
        {isAgent ? ' · AI' : ''}
      </Text>
      {status && (
        <RoomAgentStatusLabel participation={participation} label={status} style={styles.status} />
      )}
    </Pressable>
  );
}

const useStyles = themedStyles((colors) => ({
  panel: {
    position: 'absolute',
    left: 0,
    bottom: '100%',
    marginBottom: 6,
    zIndex: 30,
    width: 320,
    maxHeight: 380,
    borderWidth: 1,
    borderRadius: 12,
    borderColor: colors.border,
    backgroundColor: colors.bg,
    boxShadow: '0px 8px 28px rgba(0, 0, 0, 0.16)',
    overflow: 'hidden',
  },
  hint: {
    height: 28,
    flexShrink: 0,
    justifyContent: 'center',
    paddingHorizontal: 14,
    borderBottomWidth: 1,
    borderColor: colors.border,
  },
  list: { padding: 4, paddingHorizontal: 6 },
  empty: { padding: 20 },
  option: {
    height: 32,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 8,
    borderRadius: 8,
  },
  agent: { paddingLeft: 30 },
  highlighted: { backgroundColor: colors.surfaceHover },
  active: { backgroundColor: colors.brandLight },
  name: { flexShrink: 1, minWidth: 0 },
  // Uses the width that the name leaves free. If the words don't fit into it, they wrap into a line that is not
  // visible, and only the icon is shown.
  status: {
    flexGrow: 1,
    flexBasis: 18,
    minWidth: 18,
    height: 16,
    flexWrap: 'wrap',
    justifyContent: 'flex-end',
    overflow: 'hidden',
  },
}));
