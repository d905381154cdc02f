/*
 * Lists the members as rows whose order, depth and owner come from buildDesktopRoomMemberRows. The
 * page passes its remaining props on to each MemberRow, which works out the name, the spoken label
 * and whether the member can be removed. Selecting and removing are only reported to the caller.
 */
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { RoomMember } from '@/model/room/room';
import { MemberAvatar } from '@/rooms/members/MemberAvatar';
import { isRemovable } from '@/rooms/members/memberRemoval';
import { buildDesktopRoomMemberRows, type DesktopRoomMemberRow } from '@/rooms/roomMemberRules';
import { DesktopIconButton } from '@/ui/desktop/DesktopIconButton';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';

interface Props {
  accountId: string;
  members: readonly RoomMember[];
  /** Whether the rows have buttons that remove a member. */
  editing: boolean;
  onSelect(member: RoomMember): void;
  onRemove(member: RoomMember): void;
}

/** All members of the room: each person, followed by their agents. */
export function MembersPage({ members, ...row }: Props) {
  // Built again only for a new member array, so switching the editing mode reuses the rows.
  const rows = useMemo(() => buildDesktopRoomMemberRows(members), [members]);
  return (
    <Section testID="desktop-room-member-list">
      {rows.map((listed) => (
        <MemberRow key={listed.member.id} {...listed} {...row} />
      ))}
    </Section>
  );
}

/**
 * What the list builder returns for a member, plus the page's props without the list itself.
 */
type RowProps = DesktopRoomMemberRow & Omit<Props, 'members'>;

function MemberRow({ member, depth, owner, accountId, editing, onSelect, onRemove }: RowProps) {
  const { t } = useTranslation();
  const { displayAlias, role, ownerDisplayName } = member;
  const isAgent = member.principalType === 'agent';
  // Agents are ruled out first: an agent whose ownerUserId is this account must not be marked as
  // the person.
  const isSelf = !isAgent && member.ownerUserId === accountId;
  // The owner's alias in this room comes first. The name stored with the member is used if the row
  // has no owner.
  const ownerName = owner?.displayAlias ?? ownerDisplayName;
  // Used only in the accessibility label, since the visible row names no role but the owner's. An
  // agent without a known owner gets no role text, and its label is then just the alias, without a
  // trailing comma.
  const roleText = isAgent
    ? ownerName && t('spaces_agent_owned_by', { name: ownerName })
    : t(`spaces_role_${role}`);
  // Decides the row's whole right side: either the chevron, or the blank space with the removal
  // button over it. Pressing the rest of the row selects the member in both cases.
  const canRemove = editing && isRemovable(member);
  return (
    <View style={depth === 1 && styles.indented}>
      <Row
        title={isSelf ? `${displayAlias} · ${t('spaces_me')}` : displayAlias}
        detail={!isAgent && role === 'owner' ? t('spaces_role_owner') : undefined}
        accessibilityLabel={roleText ? `${displayAlias}, ${roleText}` : displayAlias}
        leading={<MemberAvatar member={member} size={isAgent ? 28 : 36} />}
        chevron={!canRemove}
        trailing={canRemove && <View style={styles.removalSpace} />}
        onPress={() => onSelect(member)}
        testID={`desktop-room-member-${member.id}`}
      />
      {canRemove && (
        <View style={styles.removal}>
          <DesktopIconButton
            icon="remove-circle-outline"
            tone="error"
            label={`${t('spaces_member_remove')}, ${displayAlias}`}
            onPress={() => onRemove(member)}
            testID={`desktop-room-member-remove-${member.id}`}
          />
        </View>
      )}
    </View>
  );
}

/**
 * Only rows of depth 1 are indented, which sets agents below their person.
 */
const styles = StyleSheet.create({
  indented: { marginLeft: 32 },
  // The button lies above the end of the row, not inside it: the row is a button too, and the
  // keyboard can't reach a button in a button.
  removalSpace: { width: 28 },
  removal: { position: 'absolute', right: 4, top: 0, bottom: 0, justifyContent: 'center' },
});
