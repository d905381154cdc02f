/*
 * Builds a read-only dialog about one member from data the caller already holds, so nothing is
 * loaded here. Each member gets an avatar and a line with their kind or role. For an agent,
 * AgentFacts adds what agentProfile derives from the agent and the member list, one DetailField
 * per fact.
 */
import { useTranslation } from 'react-i18next';
import { View } from 'react-native';
import type { RoomMember } from '@/model/room/room';
import { agentProfile } from '@/rooms/members/agentProfile';
import { MemberAvatar } from '@/rooms/members/MemberAvatar';
import { DesktopDialog } from '@/ui/desktop/DesktopDialog';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';

interface Props {
  member: RoomMember;
  /** All members of the room, among them an agent's owner. */
  members: readonly RoomMember[];
  onClose(): void;
}

/** Shows who a member is. */
export function DesktopRoomMemberDetailDialog({ member, members, onClose }: Props) {
  const styles = useStyles();
  const { t } = useTranslation();
  // Decides both the line beside the avatar and whether the facts follow. An agent gets a fixed
  // text; a person's role becomes part of the key, so "owner" gives "spaces_role_owner".
  const isAgent = member.principalType === 'agent';
  return (
    <DesktopDialog title={member.displayAlias} onClose={onClose}>
      <View role="group" style={styles.content} testID={`desktop-room-member-detail-${member.id}`}>
        <View style={styles.identity}>
          <MemberAvatar member={member} size={52} />
          <Text step="desktop.body" tone="secondary">
            {t(isAgent ? 'spaces_member_kind_agent' : `spaces_role_${member.role}`)}
          </Text>
        </View>
        {isAgent && <AgentFacts agent={member} members={members} />}
      </View>
    </DesktopDialog>
  );
}

function AgentFacts({ agent, members }: { agent: RoomMember; members: readonly RoomMember[] }) {
  const styles = useStyles();
  const { t } = useTranslation();
  const { description, participation, owner } = agentProfile(agent, members);
  // An empty description is replaced by a placeholder text, so that row is present for each agent.
  // The work mode and the owner have no placeholder: their rows are left out when agentProfile
  // returns nothing for them.
  return (
    <View style={styles.facts}>
      <DetailField
        label={t('spaces_agent_description')}
        value={description || t('spaces_agent_description_empty')}
      />
      {participation && (
        <DetailField
          label={t('spaces_agent_work_mode')}
          value={t(`spaces_agent_status_full_${participation}`)}
        />
      )}
      {owner && <DetailField label={t('spaces_member_owner')} value={owner.displayAlias} />}
    </View>
  );
}

/**
 * Only the value is selectable, so a person can copy a fact without its label.
 */
function DetailField({ label, value }: { label: string; value: string }) {
  const styles = useStyles();
  return (
    <View style={styles.field}>
      <Text step="desktop.metadata" tone="secondary">
        {label}
      </Text>
      <Text selectable step="desktop.body">
        {value}
      </Text>
    </View>
  );
}

/**
 * The dividing line belongs to the facts, so a person's dialog ends without one.
 */
const useStyles = themedStyles((colors) => ({
  content: { gap: 16 },
  identity: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  facts: { gap: 14, paddingTop: 16, borderTopWidth: 1, borderColor: colors.border },
  field: { gap: 4 },
}));
