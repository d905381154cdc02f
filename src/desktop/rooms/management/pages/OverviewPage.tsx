/*
 * Renders the first page of a room's settings from the room, the members and the permissions that
 * its caller passes in. It changes nothing itself: a press calls one of the callbacks, in most
 * rows with the name of the page to open. The room's name stays visible without the right to
 * change it, while the rows for inviting and managing and the exit buttons disappear without
 * theirs.
 */
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import type { Room, RoomMember } from '@/model/room/room';
import { RoomApprovalDot } from '@/rooms/approvals/RoomApprovalDot';
import {
  countRoomMembers,
  ownAgentNames,
  resolveDesktopOwnRoomAgents,
} from '@/rooms/roomMemberRules';
import { type DesktopRoomPermissions, roomReadOnlyReason } from '@/rooms/roomPermissions';
import type { RoomPage } from '@/rooms/settings/roomPages';
import { ConversationSchedules } from '@/schedules/ConversationSchedules';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { Text } from '@/ui/Text';
import { OwnAgents } from './OwnAgents';

interface Props {
  accountId: string;
  room: Room;
  /**
   * Feeds three places: the counts in the members row, the agent names for the schedules, and the
   * list of own agents.
   */
  members: readonly RoomMember[];
  /**
   * Decides what is offered here. The callbacks are called without a further check, so whoever
   * implements them has to check again if rights may change meanwhile.
   */
  permissions: DesktopRoomPermissions;
  onNavigate(page: RoomPage): void;
  onRename(): void;
  onAddAgent(): void;
  onOpenAgent(agentIdentityId: string): void;
  onLeave(): void;
  onDeleteRecord(): void;
}

/**
 * Looked up with the result of `roomReadOnlyReason`, so each reason needs an entry. For example,
 * 'archived' selects 'spaces_archived_readonly'.
 */
const READ_ONLY_NOTICES = {
  removed: 'spaces_removed_history_hint',
  left: 'spaces_left_history_hint',
  archived: 'spaces_archived_readonly',
} as const;

/** A room's first page: its name, the person's own agents, and buttons for other pages and for leaving. */
export function OverviewPage({ accountId, room, members, permissions, ...actions }: Props) {
  const { t } = useTranslation();
  // Falsy if the room is not read-only. Then there is no key to look up and no notice.
  const readOnlyReason = roomReadOnlyReason(room);
  // Returns a handler instead of navigating, because `page('invite')` runs while the page is drawn
  // and must act only on the press.
  const page = (name: RoomPage) => () => actions.onNavigate(name);
  return (
    <>
      {readOnlyReason && (
        <Text role="status" step="desktop.metadata" tone="secondary">
          {t(READ_ONLY_NOTICES[readOnlyReason])}
        </Text>
      )}
      <Section>
        <Row
          title={t('spaces_settings_name')}
          value={room.name}
          onPress={permissions.canRename ? actions.onRename : undefined}
          testID="desktop-room-name"
        />
        {permissions.canViewInvite && (
          <Row
            title={t('spaces_share_room')}
            onPress={page('invite')}
            testID="desktop-room-invite"
          />
        )}
        <Row
          title={t('spaces_all_members')}
          value={t('spaces_member_counts', countRoomMembers(members))}
          onPress={page('members')}
          testID="desktop-room-members"
        />
        {permissions.canManage && (
          <Row
            title={t('spaces_group_management')}
            mark={<RoomApprovalDot roomId={room.id} />}
            onPress={page('manage')}
            testID="desktop-room-manage"
          />
        )}
        <ConversationSchedules
          embedded
          roomId={room.id}
          agentNames={ownAgentNames(members, accountId)}
        />
      </Section>
      <OwnAgents
        agents={resolveDesktopOwnRoomAgents(accountId, members)}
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

/**
 * Leaving and deleting depend on separate permissions, so the row may hold no button, one or both.
 * It wraps if they do not fit side by side.
 */
const styles = StyleSheet.create({
  exits: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
