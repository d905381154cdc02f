/*
 * Holds the state of the form for a new room and runs its submission. `submit` takes a snapshot of
 * the state, passes it with the calls to `completeRoomCreation` and hands the result to
 * `onCreated`, or to the state and perhaps `tellFailure`. `start` and `stop` mark whether the
 * dialog is open and follow the signed-in user's name between them.
 */
import { createStore } from 'zustand/vanilla';
import { boundTo } from '@/model/async/boundTo';
import { readable } from '@/model/screen/screenModel';
import { useAuthStore } from '@/service/sign-in/authStore';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import {
  completeRoomCreation,
  type RoomCreateFailure,
  RoomCreateWorkflowError,
  type RoomCreationCalls,
  type RoomCreationForm,
} from './completeRoomCreation';

interface RoomCreationState extends RoomCreationForm {
  submitting: boolean;
  error: RoomCreateFailure | null;
}

/**
 * A name of blanks counts as missing: it gives `nicknameRequired: true`, though the blanks stay in
 * `nickname`.
 */
function nicknameOfUser() {
  const nickname = useAuthStore.getState().user?.name ?? '';
  return { nickname, nicknameRequired: !nickname.trim() };
}

/**
 * The form of the dialog that creates a room. A running creation continues when the dialog closes. `tellFailure` is
 * called if it fails then. `onCreated` also gets whether the dialog is still open.
 */
export function createRoomCreation<Room>(
  calls: RoomCreationCalls<Room>,
  onCreated: (room: Room, isOpen: boolean) => void,
  tellFailure: (failure: RoomCreateFailure) => void,
) {
  const store = createStore<RoomCreationState>()(() => ({
    name: '',
    ...nicknameOfUser(),
    submitting: false,
    error: null,
  }));
  const { getState, setState } = store;
  // Made once per form, so a submission after another sign-in is still measured against the
  // account the form was made for.
  const isCurrent = whileSameAccount();
  let unsubscribe = () => {};
  let isOpen = false;

  return {
    ...readable(store),
    setName: (name: string) => setState({ name }),
    setNickname: (nickname: string) => setState({ nickname }),

    async submit(): Promise<void> {
      const form = getState();
      // No `await` lies between this check and setting `submitting`, so two calls in a row start
      // one creation.
      if (form.submitting || !form.name.trim()) return;
      setState({ submitting: true, error: null });
      const { updateProfile, persistProfile, createRoom } = boundTo(calls, isCurrent);
      try {
        const room = await completeRoomCreation({
          ...form,
          updateProfile,
          persistProfile,
          createRoom,
        });
        if (isCurrent()) onCreated(room, isOpen);
      } catch (failure) {
        // The next account must not see this failure. `finally` still runs and resets
        // `submitting`.
        if (!isCurrent()) return;
        const error =
          failure instanceof RoomCreateWorkflowError ? failure.reason : 'room_create_failed';
        // The service can demand a nickname though the user has one, so the field is switched on
        // here and not derived from the user.
        setState(error === 'nickname_required' ? { error, nicknameRequired: true } : { error });
        // `isOpen` is read when the failure arrives, not when the submission began.
        if (!isOpen) tellFailure(error);
      } finally {
        setState({ submitting: false });
      }
    },

    start(): void {
      isOpen = true;
      unsubscribe = useAuthStore.subscribe(({ user }, before) => {
        // Other changes of the sign-in state must not overwrite a nickname being typed. A saved
        // new name gets here and makes the field unnecessary.
        if (user?.name !== before.user?.name) setState(nicknameOfUser());
      });
    },
    stop(): void {
      isOpen = false;
      unsubscribe();
    },
  };
}
