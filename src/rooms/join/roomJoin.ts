import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { isDenied } from '@/model/failure/apiErrorStatus';
import { failureKey } from '@/model/failure/unconfirmedChange';
import { publishRoomSyncRequest } from '@/model/room/roomEvents';
import { hasLeftRoom } from '@/model/room/roomMembership';
import { readable } from '@/model/screen/screenModel';
import { getRoomListSnapshot, subscribeRoomListSnapshots } from '@/model/stores/roomListSnapshot';
import { useAuthStore } from '@/service/sign-in/authStore';
import type { RoomInvitationClient } from '@/sync/account/clients/roomInvitationClient';
import { createJoining, type JoiningStep, mayJoin } from './joining';

type RoomJoinView =
  | JoiningStep
  /** "unanswered": the service did not answer, so the invitation may still be valid. */
  | { step: 'loading' | 'unanswered' };

export interface RoomJoinState {
  view: RoomJoinView;
  /** As typed. */
  note: string;
  joining: boolean;
  /** Why the person may not have joined. They can try again. */
  failure: 'spaces_manage_action_failed' | 'failure_unconfirmed' | null;
}

/** The model of an invitation's screen. */
export function createRoomJoin(
  invitation: { roomId: string; token: string },
  client: RoomInvitationClient,
) {
  const store = createStore<RoomJoinState>()(() => ({
    view: { step: 'loading' },
    note: '',
    joining: false,
    failure: null,
  }));
  const { getState, setState } = store;
  const accountId = () => useAuthStore.getState().user?.id;
  const requests = currentOnly(accountId);
  const steps = createJoining(invitation, client);
  let unsubscribe = () => {};

  async function load(): Promise<void> {
    const isWanted = requests.begin();
    setState({ view: { step: 'loading' }, joining: false });
    const view = await steps
      .exchange()
      .catch((error) => ({ step: isDenied(error) ? 'unavailable' : 'unanswered' }) as const);
    if (isWanted()) setState({ view });
  }

  /**
   * Opens the room as soon as the list of rooms contains it, because this means that the request
   * was approved.
   */
  function enterOnceApproved(): void {
    const { view } = getState();
    if (view.step !== 'pending') return;
    const { roomId } = view;
    const { rooms = [] } = getRoomListSnapshot(accountId()) ?? {};
    const room = rooms.find(({ id, isHidden }) => id === roomId && !isHidden);
    if (room && !hasLeftRoom(room)) setState({ view: { step: 'joined', roomId } });
  }

  return {
    ...readable(store),
    load,
    start(): Promise<void> {
      unsubscribe = subscribeRoomListSnapshots(enterOnceApproved);
      return load();
    },
    stop(): void {
      unsubscribe();
      requests.cancel();
    },
    setNote: (note: string) => setState({ note }),

    async join(): Promise<void> {
      const { view: form, note, joining } = getState();
      if (joining || form.step !== 'form' || !mayJoin(form.room, note)) return;
      const isWanted = requests.begin();
      setState({ joining: true, failure: null });
      try {
        const view = await steps.join(form.room, note, isWanted);
        if (!isWanted()) return;
        setState({ view, joining: false });
        // Loads the list of rooms again, which now has a new room or a new request.
        publishRoomSyncRequest('tab-focused');
      } catch (error) {
        if (!isWanted()) return;
        const isOver = isDenied(error);
        setState({
          view: isOver ? { step: 'unavailable' } : form,
          failure: isOver ? null : failureKey(error, 'spaces_manage_action_failed'),
          joining: false,
        });
      }
    },
  };
}
