import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import type { InvitedRoom, RoomInvitationExchange } from '@/model/room/roomInvitation';
import { readable } from '@/model/screen/screenModel';
import { ownValue } from '@/model/value/ownValue';
import { findRoomLink } from '@/rooms/join/findRoomLink';
import { mayJoin } from '@/rooms/join/roomJoin';
import type { DesktopRoomEntryClient } from './desktopRoomEntryClient';

export type RoomEntryStart = 'create' | 'join-link';

type RoomEntryStage = RoomEntryStart | 'join-preview' | 'pending' | 'cancelled' | 'failure';

type RoomEntryFailure = 'invite_unavailable' | 'forbidden' | 'offline' | 'failed';

export interface RoomEntryState {
  stage: RoomEntryStage;
  busy: boolean;
  name: string;
  link: string;
  /** What goes with the request to join a room that asks for approval. */
  note: string;
  invited: InvitedRoom | null;
  pendingRoomId: string;
  /** Empty where only the list knows of the request. */
  joinRequestId: string;
  failure: RoomEntryFailure | null;
  /** Where the failure happened, and where a retry leads back to. */
  failedStage: RoomEntryStage;
}

interface RoomEntryPorts {
  /** Whoever is signed in at the moment. */
  user(): { id: string; name: string } | null;
  /** The list of rooms has changed. */
  onRefresh(): void;
  onClose(): void;
  onOpenRoom(roomId: string): void;
}

/** Shows how a request has ended. */
type Outcome = () => void;

const FAILURES: Record<string, RoomEntryFailure> = {
  GONE: 'invite_unavailable',
  NOT_FOUND: 'invite_unavailable',
  FORBIDDEN: 'forbidden',
  OFFLINE: 'offline',
};

function classifyFailure(error: unknown): RoomEntryFailure {
  const { code } = (error ?? {}) as { code?: unknown };
  return (typeof code === 'string' && ownValue(FAILURES, code)) || 'failed';
}

export const canJoin = ({ busy, invited, note }: RoomEntryState): boolean =>
  !busy && !!invited && mayJoin(invited, note);

/**
 * One entry into a room:
 *
 *     create ───────────────────────────────┐
 *     join-link ──▶ join-preview ───────────┴─▶ the room opens
 *          └──────────────┴──▶ pending ──▶ cancelled
 *
 * A failure stands in the place of its stage, and a retry leads back there with all that was typed.
 */
export function createRoomEntry(
  start: RoomEntryStart,
  client: DesktopRoomEntryClient,
  ports: RoomEntryPorts,
) {
  const store = createStore<RoomEntryState>()(() => ({
    stage: start,
    busy: false,
    ...{ name: '', link: '', note: '' },
    ...{ invited: null, pendingRoomId: '', joinRequestId: '' },
    failure: null,
    failedStage: start,
  }));
  const { getState, setState } = store;
  const requests = currentOnly(() => ports.user()?.id);
  let invitation = { roomId: '', token: '' };
  let joinHandle = '';
  /** Lasts from the first try on: of one that failed, only the answer may have been lost. */
  let creation: { name: string; id?: string } | undefined;

  const fail = (failure: RoomEntryFailure) =>
    setState(({ stage }) => ({ stage: 'failure', failedStage: stage, failure }));

  /** One request at a time. How it ended is shown only to the dialog and the account that asked. */
  async function request(ask: () => Promise<Outcome>): Promise<void> {
    if (getState().busy || !ports.user()) return;
    const isWanted = requests.begin();
    setState({ busy: true });
    const show = await ask().catch((error) => () => fail(classifyFailure(error)));
    if (!isWanted()) return;
    setState({ busy: false });
    show();
  }

  function enter(roomId: string): void {
    ports.onRefresh();
    ports.onClose();
    ports.onOpenRoom(roomId);
  }

  function wait(pendingRoomId: string, joinRequestId = ''): void {
    setState({ stage: 'pending', pendingRoomId, joinRequestId });
    ports.onRefresh();
  }

  function follow({ entryState, roomId, invite, ...given }: RoomInvitationExchange): Outcome {
    if (entryState === 'joined') return () => enter(roomId ?? invitation.roomId);
    if (entryState === 'pending_approval') return () => wait(roomId ?? invitation.roomId);
    if (!invite || !given.joinHandle) return () => fail('failed');
    joinHandle = given.joinHandle;
    return () => setState({ stage: 'join-preview', invited: invite.room });
  }

  /** Perhaps only the handle is refused: too old by now, or used by a repeat of the same request. */
  async function lookAgain(error: unknown): Promise<Outcome> {
    const failure = classifyFailure(error);
    if (failure !== 'invite_unavailable' && failure !== 'forbidden') throw error;
    const exchange = await client.exchange(invitation);
    return exchange.entryState === 'can_join' ? () => fail('failed') : follow(exchange);
  }

  async function join(): Promise<Outcome> {
    const { invited, note } = getState();
    // A handle serves once, and a join whose answer was lost may have been granted.
    if (!joinHandle) {
      const exchange = await client.exchange(invitation);
      const isAsShown = exchange.invite?.room.joinPolicy === invited?.joinPolicy;
      if (exchange.entryState !== 'can_join' || !isAsShown) return follow(exchange);
      joinHandle = exchange.joinHandle ?? '';
    }
    const handle = joinHandle;
    joinHandle = '';
    const application = invited?.joinPolicy === 'approval' && { message: note.trim() };
    return client.join({ joinHandle: handle, ...application }).then(
      ({ outcome, roomId, joinRequestId }) =>
        () =>
          outcome === 'joined' ? enter(roomId) : wait(roomId, joinRequestId),
      lookAgain,
    );
  }

  return {
    ...readable(store),
    type: (typed: Partial<Pick<RoomEntryState, 'name' | 'link' | 'note'>>) => setState(typed),

    async create(): Promise<void> {
      const name = getState().name.trim();
      if (!name || !ports.user()?.name.trim()) return;
      await request(async () => {
        creation ??= { name };
        const id = creation.id ?? (await client.create(creation.name)).id;
        creation.id = id;
        if (name !== creation.name) await client.rename(id, name);
        return () => enter(id);
      });
    },

    async exchange(): Promise<void> {
      if (getState().busy) return;
      const link = findRoomLink(getState().link);
      if (!link) {
        fail('invite_unavailable');
        return;
      }
      invitation = { roomId: link.roomId, token: link.inviteToken };
      await request(async () => follow(await client.exchange(invitation)));
    },

    async join(): Promise<void> {
      if (canJoin(getState())) await request(join);
    },

    async withdraw(): Promise<void> {
      const { pendingRoomId, joinRequestId } = getState();
      if (!joinRequestId) return;
      await request(async () => {
        await client.cancelRequest(pendingRoomId, joinRequestId);
        return () => {
          setState({ stage: 'cancelled' });
          ports.onRefresh();
        };
      });
    },

    retry: () => setState(({ failedStage }) => ({ stage: failedStage, failure: null })),

    /** Not while a request is on its way: its outcome would be lost. */
    close: (): void => {
      if (!getState().busy) ports.onClose();
    },

    stop: requests.cancel,
  };
}

export type RoomEntry = ReturnType<typeof createRoomEntry>;
