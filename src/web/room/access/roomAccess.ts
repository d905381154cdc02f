import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import { failureKey } from '@/model/failure/unconfirmedChange';
import { readable } from '@/model/screen/screenModel';
import { latestGuest, noteGuest } from '@/service/sign-in/latestGuest';
import type { RoomAccessClient, RoomInviteBootstrap } from './roomAccessClient';

export interface RoomAccessState {
  /**
   *     loading ──▶ invited ──▶ applying ──▶ pending
   *        │  ▲        └─▶ closed              ▲
   *        │  └── retry ── failed              │
   *        └────▶ scoped ──────────────────────┘
   *
   * "scoped": the person has no valid invitation to this room. Only members can then get access, by
   * verifying their phone number.
   */
  phase: 'loading' | 'failed' | 'invited' | 'applying' | 'closed' | 'scoped' | 'pending';
  invitation: RoomInviteBootstrap | null;
  /** True if the person came with an invitation that has expired or was revoked. */
  hasDeadInvitation: boolean;
  /** Empty while unknown. */
  roomName: string;
  /** The text of the application to join. */
  message: string;
  /**
   * The last digits of the phone number that somebody else has confirmed in another tab. An application would be sent
   * as that person, so the applicant must first confirm their own number again. Empty if nobody has.
   */
  otherGuest: string;
  sending: boolean;
  error: 'room_invite_message_required' | 'room_invite_join_failed' | 'failure_unconfirmed' | null;
}

interface RoomAccessPorts {
  roomId: string;
  client: RoomAccessClient;
  /** Called when the service has given this browser access, with the path to open. */
  onAdmitted(path: string): void;
}

const START: RoomAccessState = {
  phase: 'loading',
  invitation: null,
  hasDeadInvitation: false,
  roomName: '',
  message: '',
  otherGuest: '',
  sending: false,
  error: null,
};

/** Whether the invitation has expired or was revoked. */
const isDeadInvitation = (error: unknown): boolean => apiErrorStatus(error) === 410;
const hasNoInvitation = (error: unknown): boolean =>
  isDeadInvitation(error) || apiErrorStatus(error) === 404;

/** The model of `RoomAccessGate`: how a person without access gets into a room. */
export function createRoomAccess({ roomId, client, onAdmitted }: RoomAccessPorts) {
  const store = createStore<RoomAccessState>(() => START);
  const { getState, setState } = store;
  const visits = currentOnly();
  /**
   * Returns false after `stop` or after a newer `start`. Each request copies this function, to find out later
   * whether its answer is still wanted.
   */
  let isOpen = () => false;
  /** The phone number of the person who applies here, and has written the text. */
  let applicant = '';
  let stopFollowing = () => {};

  /** Returns whether an application would be sent as this person. If not, they must confirm their number again. */
  function checkApplicant(): boolean {
    const { phone } = latestGuest.getState();
    if (phone === applicant) return true;
    if (getState().phase === 'applying')
      setState({ phase: 'invited', otherGuest: phone?.slice(-4) });
    return false;
  }

  async function loadRoomName(): Promise<void> {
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
      setState({ hasDeadInvitation: isDeadInvitation(error) });
    }
    setState({ phase: 'scoped' });
    await loadRoomName();
  }

  /**
   * Call this after a refused request. If the service has refused the invitation, removes the invitation and
   * returns true.
   */
  function handleFailure(error: unknown): boolean {
    const isLost = hasNoInvitation(error);
    if (isLost) {
      setState(({ invitation, hasDeadInvitation }) => ({
        phase: 'scoped',
        invitation: null,
        hasDeadInvitation: hasDeadInvitation || !!invitation,
      }));
    }
    return isLost;
  }

  return {
    ...readable(store),
    start(): Promise<void> {
      stopFollowing();
      stopFollowing = latestGuest.subscribe(checkApplicant);
      return load();
    },
    stop(): void {
      stopFollowing();
      visits.cancel();
    },

    /**
     * Call this after a phone number was verified. Returns why the browser has no access yet, or
     * null if it has access.
     */
    handleOutcome(outcome: unknown, phone: string): 'closed' | 'applying' | 'pending' | null {
      const next = OUTCOMES.get(outcome) ?? null;
      const message = phone === applicant ? getState().message : '';
      applicant = phone;
      setState({ message, otherGuest: '', error: null });
      // Without an invitation, nobody can apply. The phase then stays the same, so that the person can try
      // another phone number, which may belong to a member.
      if (next && (next === 'pending' || getState().invitation)) setState({ phase: next });
      // Somebody else may have confirmed a number while this person chose a nickname.
      checkApplicant();
      return next;
    },

    handleFailure,

    /** The field itself limits the length: cutting the text here would disturb an input method. */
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
      try {
        const { outcome, scopedPath } = await client.apply(roomId, message, checkApplicant);
        const isAdmitted = outcome !== 'pending_approval';
        if (isAdmitted) noteGuest(applicant);
        if (!isWanted()) return;
        if (isAdmitted) onAdmitted(scopedPath);
        else setState({ phase: 'pending' });
      } catch (error) {
        if (isWanted() && !handleFailure(error)) {
          setState({ error: failureKey(error, 'room_invite_join_failed') });
        }
      } finally {
        if (isWanted()) setState({ sending: false });
      }
    },
  };
}

const OUTCOMES = new Map<unknown, 'closed' | 'applying' | 'pending'>([
  ['needs_application', 'applying'],
  ['join_closed', 'closed'],
  ['pending_approval', 'pending'],
]);
