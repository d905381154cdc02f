/*
 * Gathers what a guest's menu needs and switches between the menu and the list of scheduled tasks.
 * The room, the members and the guest come from `access`, while the link comes from an invitation
 * model that also reports the join policy upwards. The comparison of the app's account with the
 * guest guards both the entry in the menu and the list itself.
 */
import { useState } from 'react';
import type { RoomJoinPolicy } from '@/model/room/room';
import { ownAgentNames } from '@/rooms/roomMemberRules';
import { roomAddress } from '@/rooms/roomNavigation';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useModel } from '@/ui/useModel';
import { useSignInRestored } from '@/web/account/useSignInRestored';
import { createGuestRoomClient, type GuestRoomAccess } from '@/web/room/guestRoomClient';
import { createRoomInvitation } from './roomInvitation';
import { ScheduleDetailsModal } from './ScheduleDetailsModal';
import { ScopedRoomDialogs } from './ScopedRoomDialogs';

interface Props {
  access: GuestRoomAccess;
  /** Called with the room's join policy, which the service sends with the invitation link. */
  onJoinPolicy(policy: RoomJoinPolicy): void;
  onLoggedOut(): void;
  onClose(): void;
}

/** The room's menu. It is open while mounted. */
export function GuestRoomMenu({ access, onJoinPolicy, onLoggedOut, onClose }: Props) {
  const { room, members, currentUser } = access;
  const [showsSchedules, setShowsSchedules] = useState(false);
  const isRestored = useSignInRestored();
  const accountId = useAuthStore(({ user }) => user?.id);
  // The app's account in this browser may be somebody else's, whose tasks the guest must not see.
  const hasOwnAccount = isRestored && accountId === currentUser.id;
  // The model belongs to this room and this callback. Pass an `onJoinPolicy` that stays the same
  // between renders, as a new function asks for a new model.
  const [{ url, loading }, invitation] = useModel(
    () => createRoomInvitation(createGuestRoomClient(room.id), onJoinPolicy),
    [room.id, onJoinPolicy],
  );
  // The account is checked again here, so the menu returns if the account changes while the list
  // is open. Closing the list closes the whole menu.
  if (showsSchedules && hasOwnAccount) {
    return (
      <ScheduleDetailsModal
        roomId={room.id}
        agentNames={ownAgentNames(members, currentUser.id)}
        onClose={onClose}
      />
    );
  }
  return (
    <ScopedRoomDialogs
      visible
      roomId={room.id}
      roomName={room.name}
      roomUrl={roomAddress(room.id)}
      joinPolicy={room.joinPolicy}
      inviteUrl={url}
      inviteLoading={loading}
      browserLogoutAvailable={access.browserLogoutAvailable}
      onOpenSchedules={hasOwnAccount ? () => setShowsSchedules(true) : undefined}
      onRetry={invitation.load}
      onLoggedOut={onLoggedOut}
      onClose={onClose}
    />
  );
}
