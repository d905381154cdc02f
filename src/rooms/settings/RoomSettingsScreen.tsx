import { useFocusEffect, useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { Room, RoomMember } from '@/model/room/room';
import { RoomInvitePanel } from '@/rooms/invite/RoomInvitePanel';
import { RoomMembersPanel } from '@/rooms/members/RoomMembersPanel';
import { isRoomOwner, outsiderTitle, resolveRoomPermissions } from '@/rooms/roomPermissions';
import { readStoredRoom, storeFetchedRoom } from '@/rooms/storedRoom';
import { useAuthStore } from '@/service/sign-in/authStore';
import { db } from '@/storage/database/db';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { HeaderTextButton } from '@/ui/frame/HeaderTextButton';
import { Screen } from '@/ui/frame/Screen';
import { useGoBack } from '@/ui/frame/useGoBack';
import { Button } from '@/ui/input/Button';
import { LoadState } from '@/ui/status/LoadState';
import { useModel } from '@/ui/useModel';
import { accountPagePorts } from './accountPagePorts';
import { RoomAdminPanel } from './RoomAdminPanel';
import { RoomInfoPanel } from './RoomInfoPanel';
import { type RoomPage, roomPageHref, roomPageTitle } from './roomPages';
import { createRoomSettings, type RoomSettings } from './roomSettings';
import { useExitToRoomList } from './useExitToRoomList';

/** A page of a room's settings. The `key` resets all state for another room or account. */
export function RoomSettingsScreen({ page }: { page: RoomPage }) {
  const { roomId = '', manage } = useLocalSearchParams<{ roomId?: string; manage?: string }>();
  const userId = useAuthStore((auth) => auth.user?.id);
  if (!userId) return null;
  const key = `${userId} ${roomId}`;
  return (
    <Settings
      key={key}
      page={page}
      roomId={roomId}
      userId={userId}
      manageMembers={manage === '1'}
    />
  );
}

interface Props {
  page: RoomPage;
  roomId: string;
  userId: string;
  /** Whether the list of members opens with the buttons that remove members. */
  manageMembers: boolean;
}

function Settings({ page, roomId, userId, manageMembers }: Props) {
  const { t } = useTranslation();
  const goBack = useGoBack('/(main)/spaces');
  const exit = useExitToRoomList();
  const [{ room, members, failure }, settings] = useModel(
    () =>
      createRoomSettings(roomId, {
        ...accountPagePorts(),
        readStored: () => readStoredRoom(db, userId, roomId),
        store: (fetched) => storeFetchedRoom(db, userId, fetched, { onlyIfStored: true }),
      }),
    [roomId, userId],
  );
  useFocusEffect(settings.focus);
  const [isManaging, setManaging] = useState(manageMembers);
  useEffect(() => setManaging(manageMembers), [manageMembers]);

  const insiders = failure === 'unavailable' ? [] : members;
  const mayManage = page === 'members' && resolveRoomPermissions(room, insiders, userId).canManage;
  const toggle = mayManage && (
    <HeaderTextButton
      label={t(isManaging ? 'done' : 'spaces_manage_title')}
      tone={isManaging ? 'brand' : 'secondary'}
      onPress={() => setManaging(!isManaging)}
      testID="room-members-manage"
    />
  );
  const titleKey = roomPageTitle(page);
  const title = titleKey ? t(titleKey) : (room?.name ?? t('workspace_spaces'));

  return (
    <Screen
      grouped
      avoidsKeyboard={false}
      header={<AppPageHeader title={title} onBack={goBack} trailing={toggle} />}
      testID={`room-settings-${page}`}
    >
      {/* "manage" and "invite" load more from the service and show their failures themselves. */}
      {failure === 'failed' && !(room && (page === 'manage' || page === 'invite')) && (
        <LoadState
          compact={!!room}
          state="offline"
          text={t('spaces_load_failed')}
          onRetry={settings.load}
        />
      )}
      {failure === 'unavailable' && !room && (
        <LoadState
          state="forbidden"
          title={t('spaces_unavailable_title')}
          text={t('spaces_unavailable_body')}
        >
          <Button pill tone="secondary" label={t('back')} onPress={exit} />
        </LoadState>
      )}
      {room ? (
        <PageBody
          page={page}
          room={room}
          members={members}
          insiders={insiders}
          userId={userId}
          settings={settings}
          isManaging={isManaging}
          exit={exit}
        />
      ) : (
        !failure && <LoadState state="loading" />
      )}
    </Screen>
  );
}

interface BodyProps {
  page: RoomPage;
  room: Room;
  members: readonly RoomMember[];
  /**
   * The members from which the person's permissions follow. Empty if the person may no longer see
   * the room.
   */
  insiders: readonly RoomMember[];
  userId: string;
  settings: RoomSettings;
  isManaging: boolean;
  exit(): void;
}

function PageBody({ page, room, members, insiders, userId, settings, ...props }: BodyProps) {
  const { t } = useTranslation();
  const router = useRouter();
  const { canManage, canViewInvite } = resolveRoomPermissions(room, insiders, userId);
  const roomId = room.id;

  switch (page) {
    case 'manage':
      return isRoomOwner(insiders, userId) ? (
        <RoomAdminPanel
          room={room}
          currentUserId={userId}
          onRoomUpdated={settings.changeRoom}
          onDissolved={props.exit}
          reloadRoom={settings.load}
        />
      ) : (
        <LoadState
          state="empty"
          icon="lock-closed-outline"
          title={t('spaces_owner_only_management')}
          text={t('spaces_owner_only_management_help')}
        />
      );
    case 'members':
      return (
        <RoomMembersPanel
          room={room}
          members={members}
          currentUserId={userId}
          canManage={canManage && props.isManaging}
          onRemoved={settings.dropMember}
          reloadRoom={settings.load}
        />
      );
    case 'invite':
      return canViewInvite ? (
        <RoomInvitePanel
          room={room}
          canManageInvite={canManage}
          onInviteClosed={settings.changeRoom}
          reloadRoom={settings.load}
        />
      ) : (
        <LoadState state="forbidden" text={t(outsiderTitle(room))} />
      );
    case 'overview':
      return (
        <RoomInfoPanel
          room={room}
          members={members}
          currentUserId={userId}
          onOpen={(next) => router.navigate(roomPageHref(next, roomId))}
          onRoomUpdated={settings.changeRoom}
          onMembersUpdated={settings.replaceMembers}
          onLeft={props.exit}
          reloadRoom={settings.load}
        />
      );
  }
}
