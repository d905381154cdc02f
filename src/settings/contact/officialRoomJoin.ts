import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { failureKey } from '@/model/failure/unconfirmedChange';
import { readable } from '@/model/screen/screenModel';
import { roomInvitationClient } from '@/sync/account/clients/roomInvitationClient';
import { joinCurrentOfficialRoom } from './officialRoom';

export interface OfficialRoomJoinState {
  joining: boolean;
  /** Why the person is not in the room. */
  notice: 'room_invite_pending_body' | 'contact_join_failed' | 'failure_unconfirmed' | null;
}

export type OfficialRoomRoute =
  | { pathname: '/(main)/room-workspace'; params: { roomId: string } }
  | { pathname: '/spaces/[roomId]'; params: { roomId: string; invite: string } };

export function createOfficialRoomJoin(open: (route: OfficialRoomRoute) => void) {
  const store = createStore<OfficialRoomJoinState>()(() => ({ joining: false, notice: null }));
  const { getState, setState } = store;
  const joins = currentOnly();

  return {
    ...readable(store),
    stop: joins.cancel,
    clearNotice: () => setState({ notice: null }),

    async join(): Promise<void> {
      if (getState().joining) return;
      const isWanted = joins.begin();
      setState({ joining: true, notice: null });
      try {
        const { outcome, roomId, inviteToken } =
          await joinCurrentOfficialRoom(roomInvitationClient);
        if (!isWanted()) return;
        if (outcome === 'pending_approval') setState({ notice: 'room_invite_pending_body' });
        else if (outcome === 'joined')
          open({ pathname: '/(main)/room-workspace', params: { roomId } });
        else open({ pathname: '/spaces/[roomId]', params: { roomId, invite: inviteToken } });
      } catch (error) {
        setState({ notice: failureKey(error, 'contact_join_failed') });
      } finally {
        setState({ joining: false });
      }
    },
  };
}
