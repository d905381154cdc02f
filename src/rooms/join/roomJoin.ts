import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { isDenied } from '@/model/failure/apiErrorStatus';
import { publishRoomSyncRequest } from '@/model/room/roomEvents';
import type { InvitedRoom, RoomInvitationExchange } from '@/model/room/roomInvitation';
import { readable } from '@/model/screen/screenModel';
import { useAuthStore } from '@/service/sign-in/authStore';
import type { RoomInvitationClient } from '@/sync/account/clients/roomInvitationClient';

export const JOIN_NOTE_MAX_LENGTH = 500;

export type RoomJoinView =
  /** "unanswered": the service has said nothing about the invitation, which may well be good. */
  | { step: 'loading' | 'unanswered' | 'unavailable' | 'pending' }
  | { step: 'form'; room: InvitedRoom; joinHandle: string }
  | { step: 'joined'; roomId: string };

export interface RoomJoinState {
  view: RoomJoinView;
  /** As typed. */
  note: string;
  joining: boolean;
  /** The last join was neither granted nor refused. */
  joinFailed: boolean;
}

export const mayJoin = ({ joinPolicy }: InvitedRoom, note: string): boolean =>
  joinPolicy === 'open' || (joinPolicy === 'approval' && !!note.trim());

/** Turns an invitation into a membership, or into a request for one. */
export function createRoomJoin(
  invitation: { roomId: string; token: string },
  client: RoomInvitationClient,
) {
  const store = createStore<RoomJoinState>()(() => ({
    view: { step: 'loading' },
    note: '',
    joining: false,
    joinFailed: false,
  }));
  const { getState, setState } = store;
  const requests = currentOnly(() => useAuthStore.getState().user?.id);

  function viewOf({
    entryState,
    roomId,
    invite,
    joinHandle,
  }: RoomInvitationExchange): RoomJoinView {
    if (entryState === 'joined') {
      return { step: 'joined', roomId: roomId ?? invite?.room.id ?? invitation.roomId };
    }
    if (entryState === 'pending_approval') return { step: 'pending' };
    if (!invite || !joinHandle) return { step: 'unavailable' };
    return { step: 'form', room: invite.room, joinHandle };
  }

  const lookUp = (): Promise<RoomJoinView> =>
    client
      .exchange(invitation)
      .then(viewOf, (error) => ({ step: isDenied(error) ? 'unavailable' : 'unanswered' }));

  async function load(): Promise<void> {
    const isWanted = requests.begin();
    setState({ view: { step: 'loading' }, joining: false });
    const view = await lookUp();
    if (isWanted()) setState({ view });
  }

  async function send(view: RoomJoinView, note: string): Promise<RoomJoinView> {
    if (view.step !== 'form' || !mayJoin(view.room, note)) return view;
    const application = view.room.joinPolicy === 'approval' && { message: note.trim() };
    const { outcome, roomId } = await client.join({ joinHandle: view.joinHandle, ...application });
    return outcome === 'joined' ? { step: 'joined', roomId } : { step: 'pending' };
  }

  return {
    ...readable(store),
    load,
    start: load,
    stop: requests.cancel,
    setNote: (note: string) => setState({ note }),

    async join(): Promise<void> {
      const { view: form, note, joining, joinFailed } = getState();
      if (joining || form.step !== 'form' || !mayJoin(form.room, note)) return;
      const isWanted = requests.begin();
      setState({ joining: true, joinFailed: false });
      try {
        // A handle serves once, and a join whose answer was lost may have been granted.
        const current = joinFailed ? viewOf(await client.exchange(invitation)) : form;
        if (!isWanted()) return;
        const view = await send(current, note);
        if (!isWanted()) return;
        setState({ view, joining: false });
        publishRoomSyncRequest('tab-focused');
      } catch (error) {
        if (!isWanted()) return;
        // Perhaps only the handle is refused: too old by now, or used by a repeat of this request.
        const view = isDenied(error) ? await lookUp() : form;
        if (isWanted()) setState({ view, joinFailed: view.step === 'form', joining: false });
      }
    },
  };
}
