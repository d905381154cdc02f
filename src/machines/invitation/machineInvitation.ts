import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { apiErrorStatus } from '@/model/failure/apiErrorStatus';
import { errorMessage } from '@/model/failure/errorMessage';
import type { MachineGrantPreview } from '@/model/machine/machineGrant';
import { readable } from '@/model/screen/screenModel';

/** The first word that the service's text holds decides. */
const REFUSALS = [
  ['cancelled', 'machine_invite_cancelled'],
  ['expired', 'machine_invite_expired'],
  ['used', 'machine_invite_used'],
  ['own_machine', 'machine_invite_own'],
] as const;

export function inviteErrorKey(failure: unknown) {
  const text = errorMessage(failure);
  return REFUSALS.find(([word]) => text.includes(word))?.[1] ?? 'machine_invite_unavailable';
}

export type MachineInvitationState =
  | { step: 'loading' }
  /** Without a preview: the service shows it only to those who are signed in. */
  | { step: 'offered' | 'accepting'; preview: MachineGrantPreview | null }
  | { step: 'failed'; error: ReturnType<typeof inviteErrorKey> };

export interface MachineInvitationCalls {
  isSignedIn: boolean;
  previewGrant(token: string): Promise<MachineGrantPreview>;
  redeemGrant(token: string): Promise<string>;
  reloadMachines(): Promise<unknown>;
  /** Leads to the sign-in, and from there back to this invitation. */
  signIn(): void;
  openMachine(machineId: string): void;
}

/** One invitation as one visitor sees it: a sign-in or a sign-out needs a new model. */
export function createMachineInvitation(token: string, calls: MachineInvitationCalls) {
  const store = createStore<MachineInvitationState>()(() => ({ step: 'loading' }));
  const show = (state: MachineInvitationState) => store.setState(state, true);
  const requests = currentOnly();

  return {
    ...readable(store),

    async start(): Promise<void> {
      const isWanted = requests.begin();
      const state = await calls.previewGrant(token).then(
        (preview): MachineInvitationState => ({ step: 'offered', preview }),
        (error): MachineInvitationState =>
          !calls.isSignedIn && apiErrorStatus(error) === 401
            ? { step: 'offered', preview: null }
            : { step: 'failed', error: inviteErrorKey(error) },
      );
      if (isWanted()) show(state);
    },

    stop: requests.cancel,

    async accept(): Promise<void> {
      const state = store.getState();
      if (state.step !== 'offered') return;
      if (!calls.isSignedIn) return calls.signIn();
      const isWanted = requests.begin();
      show({ ...state, step: 'accepting' });
      try {
        const machineId = await calls.redeemGrant(token);
        // The invitation is used up now, and a later list brings the machine.
        await calls.reloadMachines().catch(() => {});
        if (isWanted()) calls.openMachine(machineId);
      } catch (error) {
        show({ step: 'failed', error: inviteErrorKey(error) });
      }
    },
  };
}
