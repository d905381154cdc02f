import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { isUnconfirmed } from '@/model/failure/unconfirmedChange';
import type { InvitedRoom } from '@/model/room/roomInvitation';
import { readable } from '@/model/screen/screenModel';
import { listCreatedRoom } from '@/model/stores/roomListSnapshot';
import { ownValue } from '@/model/value/ownValue';
import { mayCreateRoom } from '@/rooms/create/completeRoomCreation';
import { findRoomLink } from '@/rooms/join/findRoomLink';
import { createJoining, type JoiningStep, mayJoin } from '@/rooms/join/joining';
import type { DesktopRoomEntryClient } from './desktopRoomEntryClient';

export type RoomEntryStart = 'create' | 'join-link';

type RoomEntryStage =
  RoomEntryStart | 'join-preview' | 'pending' | 'cancelled' | 'approved' | 'failure';

type RoomEntryFailure = 'invite_unavailable' | 'forbidden' | 'offline' | 'unconfirmed' | 'failed';

export interface RoomEntryState {
  stage: RoomEntryStage;
  busy: boolean;
  name: string;
  link: string;
  /** The person's note in the request to join a room that needs approval. */
  note: string;
  invited: InvitedRoom | null;
  pendingRoomId: string;
  /**
   * The id of the request to join. Empty if the answer did not contain it; then the request can be
   * withdrawn only in the list of rooms.
   */
  joinRequestId: string;
  failure: RoomEntryFailure | null;
  /** The stage in which the failure happened. A retry returns to this stage. */
  failedStage: RoomEntryStage;
}

interface RoomEntryPorts {
  /** The person who is signed in now. */
  user(): { id: string; name: string } | null;
  /** Called when the list of rooms has changed. */
  onRefresh(): void;
  onClose(): void;
  onOpenRoom(roomId: string): void;
  /** Called if a change has failed after the dialog was closed. */
  tellFailure(failed: Pick<RoomEntryState, 'failure' | 'failedStage'>): void;
}

const FAILURES: Record<string, RoomEntryFailure> = {
  GONE: 'invite_unavailable',
  NOT_FOUND: 'invite_unavailable',
  FORBIDDEN: 'forbidden',
  OFFLINE: 'offline',
};

function classifyFailure(error: unknown): RoomEntryFailure {
  if (isUnconfirmed(error)) return 'unconfirmed';
  const { code } = (error ?? {}) as { code?: unknown };
  return (typeof code === 'string' && ownValue(FAILURES, code)) || 'failed';
}

export const canJoin = ({ busy, invited, note }: RoomEntryState): boolean =>
  !busy && !!invited && mayJoin(invited, note);

/** Whether closing the dialog would lose typed text. */
export const hasUnsentText = ({ stage, name, link, note }: RoomEntryState): boolean =>
  stage !== 'pending' &&
  stage !== 'cancelled' &&
  stage !== 'approved' &&
  !!(name + link + note).trim();

/**
 * The steps by which a person enters a room:
 *
 *     create ───────────────────────────────┐
 *     join-link ──▶ join-preview ───────────┴─▶ the room opens
 *          └──────────────┴──▶ pending ──▶ cancelled
 *                                 └──────▶ approved, if the request was approved before it could be cancelled
 *
 * After a failure, "failure" is shown. A retry returns to the stage that failed, with everything
 * that was typed.
 */
export function createRoomEntry(
  start: RoomEntryStart,
  client: DesktopRoomEntryClient,
  ports: RoomEntryPorts,
) {
  const store = createStore<RoomEntryState>()(() => ({
    stage: start,
    busy: false,
    name: '',
    link: '',
    note: '',
    invited: null,
    pendingRoomId: '',
    joinRequestId: '',
    failure: null,
    failedStage: start,
  }));
  const { getState, setState } = store;
  const requests = currentOnly(() => ports.user()?.id);
  let joining: ReturnType<typeof createJoining> | undefined;

  const fail = (failure: RoomEntryFailure) =>
    setState(({ stage }) => ({ stage: 'failure', failedStage: stage, failure }));

  /** Runs one request at a time. The outcome is only shown in the same dialog and to the same account. */
  async function request<Answer>(
    ask: (isWanted: () => boolean) => Promise<Answer>,
    show: (answer: Answer) => void,
  ): Promise<void> {
    if (getState().busy || !ports.user()) return;
    const isWanted = requests.begin();
    const userId = ports.user()?.id;
    const failedStage = getState().stage;
    setState({ busy: true });
    const end = await ask(isWanted).then(
      (answer) => ({ answer }),
      (error) => ({ failure: classifyFailure(error) }),
    );
    if (!isWanted()) {
      // An invitation that could not be read is not worth an alert, because nothing was to be changed.
      const wasChange = failedStage !== 'join-link';
      if ('failure' in end && wasChange && ports.user()?.id === userId)
        ports.tellFailure({ failure: end.failure, failedStage });
      return;
    }
    setState({ busy: false });
    if ('answer' in end) show(end.answer);
    else fail(end.failure);
  }

  function enter(roomId: string): void {
    ports.onRefresh();
    ports.onClose();
    ports.onOpenRoom(roomId);
  }

  function showStep(next: JoiningStep): void {
    if (next.step === 'joined') enter(next.roomId);
    else if (next.step === 'form') setState({ stage: 'join-preview', invited: next.room });
    else if (next.step === 'unavailable') fail('failed');
    else {
      const { roomId: pendingRoomId, joinRequestId = '' } = next;
      setState({ stage: 'pending', pendingRoomId, joinRequestId });
      ports.onRefresh();
    }
  }

  return {
    ...readable(store),
    type: (typed: Partial<Pick<RoomEntryState, 'name' | 'link' | 'note'>>) => setState(typed),

    async create(): Promise<void> {
      const { name } = getState();
      const user = ports.user();
      if (!user || !mayCreateRoom(name, user.name)) return;
      await request(
        () => client.create(name.trim()),
        (room) => {
          // The composer of a listed room is there as soon as the room opens. So no letter that is typed then gets lost.
          listCreatedRoom(user.id, room);
          enter(room.id);
        },
      );
    },

    async exchange(): Promise<void> {
      if (getState().busy) return;
      const link = findRoomLink(getState().link);
      if (!link) {
        fail('invite_unavailable');
        return;
      }
      const opened = createJoining({ roomId: link.roomId, token: link.inviteToken }, client);
      joining = opened;
      await request(opened.exchange, showStep);
    },

    async join(): Promise<void> {
      const state = getState();
      const { invited, note } = state;
      if (!joining || !invited || !canJoin(state)) return;
      const { join } = joining;
      await request((isWanted) => join(invited, note, isWanted), showStep);
    },

    async withdraw(): Promise<void> {
      const { pendingRoomId, joinRequestId } = getState();
      if (!joinRequestId) return;
      await request(
        async () => {
          try {
            await client.cancelRequest(pendingRoomId, joinRequestId);
            return 'cancelled';
          } catch (error) {
            const entry = isUnconfirmed(error) ? null : await joining?.exchange().catch(() => null);
            if (entry?.step !== 'joined') throw error;
            return 'approved';
          }
        },
        (stage) => {
          setState({ stage });
          ports.onRefresh();
        },
      );
    },

    /** Opens the room to which the person was admitted. */
    openRoom: (): void => enter(getState().pendingRoomId),

    retry: () => setState(({ failedStage }) => ({ stage: failedStage, failure: null })),

    close: (): void => ports.onClose(),

    stop: requests.cancel,
  };
}

export type RoomEntry = ReturnType<typeof createRoomEntry>;
