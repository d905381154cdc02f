import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { Room, RoomMember, RoomPatch } from '@/model/room/room';
import { RoomMyAgentsPanel } from '@/rooms/agents/mine/RoomMyAgentsPanel';
import { RoomApprovalDot } from '@/rooms/approvals/RoomApprovalDot';
import {
  RoomBrowserLoginModal,
  useRoomBrowserAccess,
} from '@/rooms/browser-access/RoomBrowserLoginModal';
import { deleteRoomRecord } from '@/rooms/list/roomListChanges';
import { confirmRoomChange, recordDeletionOf } from '@/rooms/roomConfirmations';
import { countRoomMembers, ownAgentNames } from '@/rooms/roomMemberRules';
import { resolveRoomPermissions, roomReadOnlyReason } from '@/rooms/roomPermissions';
import { ConversationSchedules } from '@/schedules/ConversationSchedules';
import { Card } from '@/ui/list/Card';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { SwitchRow } from '@/ui/list/SwitchRow';
import { Text } from '@/ui/Text';
import { useModel } from '@/ui/useModel';
import { accountPagePorts } from './accountPagePorts';
import { RoomRenameModal } from './RoomRenameModal';
import { createRoomInfo } from './roomInfo';

interface Props {
  room: Room;
  members: readonly RoomMember[];
  currentUserId: string;
  onOpen(page: 'manage' | 'members' | 'invite'): void;
  onRoomUpdated(patch: RoomPatch): void;
  onMembersUpdated(members: readonly RoomMember[]): void;
  onLeft(): void;
  reloadRoom(): void;
}

const MUTES = [
  ['muteRegularNotifications', 'spaces_mute_regular_notifications'],
  ['muteMentionNotifications', 'spaces_mute_mention_notifications'],
] as const;

/** The first page of a room's settings. */
export function RoomInfoPanel(props: Props) {
  const { room, members, currentUserId, onOpen, onRoomUpdated, onLeft, reloadRoom } = props;
  const { t } = useTranslation();
  const roomId = room.id;
  const [{ savingMute, running }, info] = useModel(
    () =>
      createRoomInfo(roomId, {
        ...accountPagePorts(),
        deleteRecord: (recorded) => deleteRoomRecord(currentUserId, recorded),
        onRoomUpdated,
        onLeft,
        reloadRoom,
      }),
    [roomId, currentUserId, onRoomUpdated, onLeft, reloadRoom],
  );
  const browsers = useRoomBrowserAccess(roomId);
  const agentNames = useMemo(() => ownAgentNames(members, currentUserId), [members, currentUserId]);

  const may = resolveRoomPermissions(room, members, currentUserId);
  const readOnlyReason = roomReadOnlyReason(room);
  const isMember = may.ownMembership !== null;
  const [isRenaming, setIsRenaming] = useState(false);

  const leave = () =>
    info.leave((openWork) => confirmRoomChange({ kind: 'leave', roomName: room.name, openWork }));
  async function deleteRecord() {
    if (await confirmRoomChange(recordDeletionOf(room))) await info.deleteRecord(room);
  }

  return (
    <>
      {readOnlyReason && <ReadOnlyBanner reason={readOnlyReason} />}
      <Section>
        <Row
          title={t('spaces_settings_name')}
          value={room.name}
          valueWraps
          onPress={may.canRename ? () => setIsRenaming(true) : undefined}
          testID="room-name"
        />
        {may.canManage && (
          <Row
            title={t('spaces_group_management')}
            mark={<RoomApprovalDot roomId={roomId} />}
            onPress={() => onOpen('manage')}
            testID="room-open-manage"
          />
        )}
        {may.canViewInvite && (
          <Row
            title={t('spaces_share_room')}
            onPress={() => onOpen('invite')}
            testID="room-open-invite"
          />
        )}
      </Section>
      {isMember && !readOnlyReason && (
        <Section title={t('spaces_notifications_title')}>
          {MUTES.map(([key, words]) => (
            <SwitchRow
              key={key}
              title={t(words)}
              detail={t(`${words}_help`)}
              on={savingMute?.[key] ?? room[key] ?? false}
              disabled={savingMute !== null}
              onChange={(muted) => info.setMuted(key, muted)}
              testID={`room-${key}`}
            />
          ))}
        </Section>
      )}
      {isMember && <ConversationSchedules roomId={roomId} agentNames={agentNames} />}
      <RoomMyAgentsPanel
        roomId={roomId}
        room={room}
        members={members}
        currentUserId={currentUserId}
        editable={may.canAddAgent}
        onMembersUpdated={props.onMembersUpdated}
      />
      <Section>
        <Row
          title={t('spaces_all_members')}
          value={t('spaces_member_counts', countRoomMembers(members))}
          valueWraps
          onPress={() => onOpen('members')}
          testID="room-open-members"
        />
        {isMember && browsers.count > 0 && (
          <Row
            title={t('spaces_browser_session')}
            value={t('spaces_browser_session_count', { count: browsers.count })}
            valueWraps
            onPress={browsers.sessions.open}
            testID="room-open-browsers"
          />
        )}
      </Section>
      {may.canDeleteRecord && (
        <Section>
          {may.canLeave && (
            <Row
              destructive
              title={t('spaces_leave_room')}
              busy={running === 'leave'}
              disabled={running !== null}
              onPress={leave}
              testID="room-leave"
            />
          )}
          <Row
            destructive
            title={t('spaces_remove_archived_room')}
            busy={running === 'record'}
            disabled={running !== null}
            onPress={deleteRecord}
            testID="room-delete-record"
          />
        </Section>
      )}
      {isRenaming && may.canRename && (
        <RoomRenameModal name={room.name} save={info.rename} onClose={() => setIsRenaming(false)} />
      )}
      <RoomBrowserLoginModal roomName={room.name} sessions={browsers.sessions} />
    </>
  );
}

function ReadOnlyBanner({ reason }: { reason: 'removed' | 'left' | 'archived' }) {
  const { t } = useTranslation();
  const [title, hint] = [t(`spaces_${reason}_title`), t(`spaces_${reason}_history_hint`)];
  return (
    <Card accessible accessibilityLabel={`${title}. ${hint}`} testID="room-read-only">
      <Text step="sectionTitle">{title}</Text>
      <Text step="secondary" tone="secondary">
        {hint}
      </Text>
    </Card>
  );
}
