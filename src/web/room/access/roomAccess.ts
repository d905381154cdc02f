import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import { readable } from '@/model/screen/screenModel';
import type { RoomAccessClient, RoomInviteBootstrap } from './roomAccessClient';

export interface RoomAccessState {
  /**
   *     loading ──▶ invited ──▶ applying ──▶ pending
   *        │  ▲        └─▶ closed              ▲
   *        │  └── retry ── failed              │
   *        └────▶ scoped ──────────────────────┘
   *
   * "scoped": without an invitation to this room, only its members are let in. An invitation that is
   * taken back on the way leads there too.
   */
  phase: 'loading' | 'failed' | 'invited' | 'applying' | 'closed' | 'scoped' | 'pending';
  invitation: RoomInviteBootstrap | null;
  /** Empty while it is not known. */
  roomName: string;
  /** The application. */
  message: string;
  sending: boolean;
  error: 'room_invite_message_required' | 'room_invite_join_failed' | null;
}

interface RoomAccessPorts {
  roomId: string;
  client: RoomAccessClient;
  /** The service has let this browser in, and names the way. */
  onAdmitted(path: string): void;
}

const START: RoomAccessState = {
  phase: 'loading',
  invitation: null,
  roomName: '',
  message: '',
  sending: false,
  error: null,
};

const hasNoInvitation = (error: unknown): boolean =>
  [404, 410].includes(apiErrorStatus(error) ?? 0);

/** How somebody without access to a room comes to be let in. */
export function createRoomAccess({ roomId, client, onAdmitted }: RoomAccessPorts) {
  const store = createStore<RoomAccessState>(() => START);
  const { getState, setState } = store;
  const visits = currentOnly();
  let isOpen = () => false;

  async function askForName(): Promise<void> {
    const isWanted = isOpen;
    const roomName = roomId && (await client.roomName(roomId).catch(() => ''));
    if (isWanted()) setState({ roomName });
  }

  async function load(): Promise<void> {
    isOpen = visits.begin();
    const isWanted = isOpen;
    setState(START);
    try {
      const invitation = await client.invitation();
      if (!isWanted()) return;
      if (invitation.id === roomId) {
        setState({ phase: 'invited', invitation, roomName: invitation.name });
        return;
      }
    } catch (error) {
      if (!isWanted()) return;
      if (!hasNoInvitation(error)) {
        setState({ phase: 'failed' });
        return;
      }
    }
    setState({ phase: 'scoped' });
    await askForName();
  }

  return {
    ...readable(store),
    start: load,
    stop: () => visits.cancel(),

    /** What the service said to a proven phone number. Gives whether the browser stays out. */
    take(outcome: unknown): 'closed' | 'applying' | 'pending' | null {
      const next = OUTCOMES.get(outcome) ?? null;
      // Nobody applies without an invitation, and another number may still be a member's.
      if (next && (next === 'pending' || getState().invitation)) setState({ phase: next });
      return next;
    },

    /** Tells of a failed verification. Gives whether the invitation was refused, and not the code. */
    loseInvitation(error: unknown): boolean {
      const isLost = hasNoInvitation(error);
      if (isLost) setState({ phase: 'scoped', invitation: null });
      return isLost;
    },

    /** The field keeps to the limit: cut here, a text would break off the input method at work in it. */
    write: (message: string): void => setState({ message, error: null }),

    async apply(): Promise<void> {
      const message = getState().message.trim();
      if (getState().sending) return;
      if (!message) {
        setState({ error: 'room_invite_message_required' });
        return;
      }
      const isWanted = isOpen;
      setState({ sending: true, error: null });
      const result = await client.apply(roomId, message).catch(() => null);
      if (!isWanted()) return;
      setState({ sending: false });
      if (!result) setState({ error: 'room_invite_join_failed' });
      else if (result.outcome === 'pending_approval') setState({ phase: 'pending' });
      else onAdmitted(result.scopedPath);
    },
  };
}

const OUTCOMES = new Map<unknown, 'closed' | 'applying' | 'pending'>([
  ['needs_application', 'applying'],
  ['join_closed', 'closed'],
  ['pending_approval', 'pending'],
]);
