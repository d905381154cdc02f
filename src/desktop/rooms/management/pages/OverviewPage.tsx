import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { DesktopRoomManagementPage } from '@/desktop/rooms/management/managementPage';
import {
  type DesktopRoomPermissions,
  resolveDesktopOwnRoomAgents,
} from '@/desktop/rooms/management/roomPermissions';
import type { Room, RoomMember } from '@/model/room/room';
import { ConversationSchedules } from '@/schedules/ConversationSchedules';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopRow } from '@/ui/desktop/DesktopRow';
import { DesktopSection } from '@/ui/desktop/DesktopSection';
import { Text } from '@/ui/Text';
import { OwnAgents } from './OwnAgents';

interface Props {
  accountId: string;
  room: Room;
  members: readonly RoomMember[];
  permissions: DesktopRoomPermissions;
  onNavigate(page: DesktopRoomManagementPage): void;
  onRename(): void;
  onAddAgent(): void;
  onOpenAgent(agentIdentityId: string): void;
  onLeave(): void;
  onDeleteRecord(): void;
}

/** Why nobody can write here any more, if that is so. */
function readOnlyNotice({ status, membershipStatus }: Room) {
  if (membershipStatus === 'removed') return 'spaces_removed_history_hint';
  if (membershipStatus === 'left') return 'spaces_left_history_hint';
  return status === 'active' ? null : 'spaces_archived_readonly';
}

/** A room's first page: what it is, one's own agents in it, and the ways on and out. */
export function OverviewPage({ accountId, room, members, permissions, ...actions }: Props) {
  const { t } = useTranslation();
  const notice = readOnlyNotice(room);
  const mayRename = room.status === 'active' && permissions.ownMembership !== null;
  const ownAgents = resolveDesktopOwnRoomAgents(accountId, members);
  const humans = members.filter(({ principalType }) => principalType === 'human').length;
  const page = (name: DesktopRoomManagementPage) => () => actions.onNavigate(name);
  return (
    <>
      {notice && (
        <Text role="status" step="desktop.metadata" tone="secondary">
          {t(notice)}
        </Text>
      )}
      <DesktopSection>
        <DesktopRow
          label={t('spaces_settings_name')}
          value={room.name}
          onPress={mayRename ? actions.onRename : undefined}
          testID="desktop-room-name"
        />
        {permissions.canViewInvite && (
          <DesktopRow
            label={t('spaces_share_room')}
            onPress={page('invite')}
            testID="desktop-room-invite"
          />
        )}
        <DesktopRow
          label={t('spaces_all_members')}
          value={t('spaces_member_counts', { humans, agents: members.length - humans })}
          onPress={page('members')}
          testID="desktop-room-members"
        />
        {permissions.canManage && (
          <DesktopRow
            label={t('spaces_group_management')}
            onPress={page('manage')}
            testID="desktop-room-manage"
          />
        )}
        <ConversationSchedules
          desktop
          embedded
          roomId={room.id}
          agentNames={Object.fromEntries(
            ownAgents.map(({ agentIdentityId, displayAlias }) => [agentIdentityId, displayAlias]),
          )}
        />
      </DesktopSection>
      <OwnAgents
        agents={ownAgents}
        onAdd={permissions.canAddAgent ? actions.onAddAgent : undefined}
        onOpen={actions.onOpenAgent}
      />
      <View style={styles.exits}>
        {permissions.canLeave && (
          <DesktopMachineAction
            compact
            destructive
            label={t('spaces_leave_room')}
            onPress={actions.onLeave}
            testID="desktop-room-leave"
          />
        )}
        {permissions.canDeleteRecord && (
          <DesktopMachineAction
            compact
            destructive
            label={t('spaces_remove_archived_room')}
            onPress={actions.onDeleteRecord}
            testID="desktop-room-delete-record"
          />
        )}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  exits: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
