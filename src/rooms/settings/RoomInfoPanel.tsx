import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { Room, RoomMember, RoomPatch } from '@/model/room/room';
import type { RoomMembership } from '@/model/room/roomMembership';
import { RoomMyAgentsPanel } from '@/rooms/agents/mine/RoomMyAgentsPanel';
import { RoomApprovalDot } from '@/rooms/approvals/RoomApprovalDot';
import { RoomBrowserLoginModal } from '@/rooms/browser-access/RoomBrowserLoginModal';
import { useRoomBrowserAccess } from '@/rooms/browser-access/useRoomBrowserAccess';
import { confirmRecordDeletion } from '@/rooms/list/confirmRecordDeletion';
import { deleteRoomRecord } from '@/rooms/list/roomListChanges';
import { LONGEST_ROOM_NAME } from '@/rooms/roomLimits';
import { hasRecord, resolveRoomStanding } from '@/rooms/roomStanding';
import { ConversationSchedules } from '@/schedules/ConversationSchedules';
import { Card } from '@/ui/list/Card';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { SwitchRow } from '@/ui/list/SwitchRow';
import { FieldDialog } from '@/ui/modal/FieldDialog';
import { Text } from '@/ui/Text';
import { useModel } from '@/ui/useModel';
import { accountPagePorts } from './accountPagePorts';
import { confirmAction } from './confirmAction';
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
  const [{ savingMute, rename, running }, info] = useModel(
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

  const standing = resolveRoomStanding(room, members, currentUserId);
  const { ownMembership, readOnly, membership } = standing;
  const takesPart = ownMembership !== null && !readOnly;
  const humans = members.filter(({ principalType }) => principalType === 'human').length;
  const leaving = { label: t('spaces_leave_room'), message: t('spaces_leave_room_confirm') };

  return (
    <>
      {readOnly && <ReadOnlyBanner membership={membership} />}
      <Section>
        <Row
          title={t('spaces_settings_name')}
          value={room.name}
          valueWraps
          onPress={readOnly ? undefined : () => info.openRename(room.name)}
          testID="room-name"
        />
        {standing.isOwner && !readOnly && (
          <Row
            title={t('spaces_group_management')}
            mark={<RoomApprovalDot roomId={roomId} />}
            onPress={() => onOpen('manage')}
            testID="room-open-manage"
          />
        )}
        {takesPart && (
          <Row
            title={t('spaces_share_room')}
            onPress={() => onOpen('invite')}
            testID="room-open-invite"
          />
        )}
      </Section>
      {takesPart && (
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
      {ownMembership && <ConversationSchedules roomId={roomId} agentNames={agentNames} />}
      <RoomMyAgentsPanel
        {...{ roomId, room, members, currentUserId }}
        editable={!readOnly}
        onMembersUpdated={props.onMembersUpdated}
      />
      <Section>
        <Row
          title={t('spaces_all_members')}
          value={t('spaces_member_counts', { humans, agents: members.length - humans })}
          valueWraps
          onPress={() => onOpen('members')}
          testID="room-open-members"
        />
        {ownMembership && browsers.count > 0 && (
          <Row
            title={t('spaces_browser_session')}
            value={t('spaces_browser_session_count', { count: browsers.count })}
            valueWraps
            onPress={browsers.sessions.open}
            testID="room-open-browsers"
          />
        )}
      </Section>
      {hasRecord(standing) && (
        <Section>
          {standing.canLeave && (
            <Row
              destructive
              title={leaving.label}
              busy={running === 'leave'}
              disabled={running !== null}
              onPress={() => confirmAction(leaving, info.leave)}
              testID="room-leave"
            />
          )}
          <Row
            destructive
            title={t('spaces_remove_archived_room')}
            busy={running === 'record'}
            disabled={running !== null}
            onPress={async () => (await confirmRecordDeletion(room)) && info.deleteRecord(room)}
            testID="room-delete-record"
          />
        </Section>
      )}
      <FieldDialog
        visible={rename !== null && !readOnly}
        title={t('spaces_settings_name')}
        value={rename?.text ?? ''}
        onChangeText={info.typeName}
        field={{
          maxLength: LONGEST_ROOM_NAME,
          error: rename?.failed ? t('spaces_rename_failed') : undefined,
        }}
        confirmLabel={t('confirm')}
        busyLabel={t('rename_saving')}
        busy={rename?.saving}
        locksWhileBusy
        confirmDisabled={!rename?.text.trim()}
        onConfirm={info.saveName}
        onCancel={info.closeRename}
        testID="room-rename"
      />
      <RoomBrowserLoginModal sessions={browsers.sessions} />
    </>
  );
}

const ownAgentNames = (members: readonly RoomMember[], userId: string): Record<string, string> =>
  Object.fromEntries(
    members
      .filter(({ ownerUserId, agentIdentityId }) => ownerUserId === userId && agentIdentityId)
      .map(({ agentIdentityId, displayAlias }) => [agentIdentityId, displayAlias]),
  );

function ReadOnlyBanner({ membership }: { membership: RoomMembership | null }) {
  const { t } = useTranslation();
  const why = membership === 'removed' || membership === 'left' ? membership : 'archived';
  const [title, hint] = [t(`spaces_${why}_title`), t(`spaces_${why}_history_hint`)];
  return (
    <Card accessible accessibilityLabel={`${title}. ${hint}`} testID="room-read-only">
      <Text step="sectionTitle">{title}</Text>
      <Text step="secondary" tone="secondary">
        {hint}
      </Text>
    </Card>
  );
}
