import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { RoomMember } from '@/model/room/room';
import { visibleName } from '@/model/text/visibleText';
import { isOwnRoomAgent } from '@/rooms/roomMemberRules';
import { RoomAgentParticipationEntry } from '@/rooms/workspace/RoomAgentParticipationEntry';
import { BottomSheet } from '@/ui/modal/BottomSheet';
import { Text } from '@/ui/Text';
import { themedStyles } from '@/ui/theme/themedStyles';
import { agentProfile } from './agentProfile';
import { isMemberDimmed, MemberAvatar } from './MemberAvatar';

interface Props {
  member: RoomMember | null | undefined;
  members: readonly RoomMember[];
  /** By default, the sheet is open while `member` is set. */
  visible?: boolean;
  roomId?: string;
  currentUserId: string | null | undefined;
  onClose(): void;
}

/**
 * Shows a member's profile. If the member is one of the user's own agents, opens the agent's
 * settings instead.
 */
export function RoomMemberProfileSheet(props: Props) {
  const { member, members, visible = true, roomId = '', currentUserId, onClose } = props;
  const { t } = useTranslation();
  const opensSettings =
    !!roomId && !!member?.agentIdentityId && isOwnRoomAgent(member, currentUserId);
  return (
    <>
      <RoomAgentParticipationEntry
        roomId={roomId}
        members={members}
        onClose={onClose}
        agentIdentityId={member?.agentIdentityId}
        visible={visible && opensSettings}
      />
      <BottomSheet
        isOpen={visible && !!member && !opensSettings}
        onClose={onClose}
        title={t('spaces_member_profile')}
        closeButtonStyle="icon"
        preferDialogOnWeb
      >
        {member && <Profile member={member} members={members} />}
      </BottomSheet>
    </>
  );
}

interface ProfileProps {
  member: RoomMember;
  members: readonly RoomMember[];
}

function Profile({ member, members }: ProfileProps) {
  const { t } = useTranslation();
  const styles = useStyles();
  const isAgent = member.principalType === 'agent';
  return (
    <View testID="room-member-profile">
      <View style={styles.header}>
        <MemberAvatar member={member} size={56} />
        <View style={styles.fill}>
          <Text
            step="listTitle"
            tone={isMemberDimmed(member) ? 'tertiary' : 'primary'}
            numberOfLines={2}
          >
            {visibleName(member.displayAlias)}
          </Text>
          {isAgent && (
            <Text step="secondary" tone="secondary">
              {t('spaces_member_kind_agent')}
            </Text>
          )}
        </View>
      </View>
      {isAgent && <AgentFields member={member} members={members} />}
    </View>
  );
}

function AgentFields({ member, members }: ProfileProps) {
  const { t } = useTranslation();
  const styles = useStyles();
  const { description, workMode, owner } = agentProfile(member, members);
  return (
    <View style={styles.fields}>
      {description ? (
        <ProfileField label={t('agents_public_description')}>
          <Text selectable>{description}</Text>
        </ProfileField>
      ) : null}
      {workMode && (
        <ProfileField label={t('spaces_agent_work_mode')}>
          <Text>{t(`spaces_agent_status_full_${workMode}`)}</Text>
        </ProfileField>
      )}
      {owner && (
        <ProfileField label={t('spaces_member_owner')}>
          <View style={styles.owner}>
            <MemberAvatar member={owner} size={32} />
            <Text numberOfLines={1} style={styles.fill}>
              {visibleName(owner.displayAlias)}
            </Text>
          </View>
        </ProfileField>
      )}
    </View>
  );
}

function ProfileField({ label, children }: { label: string; children: ReactNode }) {
  const styles = useStyles();
  return (
    <View style={styles.field}>
      <Text step="metadata" tone="secondary">
        {label}
      </Text>
      {children}
    </View>
  );
}

const useStyles = themedStyles((colors) => ({
  header: { flexDirection: 'row', alignItems: 'center', gap: 14, paddingVertical: 20 },
  fill: { flex: 1, gap: 2 },
  fields: {
    gap: 20,
    paddingTop: 20,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.border,
  },
  field: { gap: 6 },
  owner: { flexDirection: 'row', alignItems: 'center', gap: 10 },
}));
