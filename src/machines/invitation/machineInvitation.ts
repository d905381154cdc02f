import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { apiErrorStatus, isDenied } from '@/model/failure/apiErrorStatus';
import { errorMessage } from '@/model/failure/errorMessage';
import type { Machine } from '@/model/machine/machine';
import type { MachineGrantPreview } from '@/model/machine/machineGrant';
import { readable } from '@/model/screen/screenModel';
import { useMachinesStore } from '@/model/stores/machinesStore';

/**
 * The text for each word that a refusal of the service can contain. If it contains several of these words,
 * the first one in this list counts.
 */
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

type MachineInvitationState =
  | { step: 'loading' }
  /** The service has not answered, so the invitation may still be valid. */
  | { step: 'unanswered' }
  /** The preview is null if the service shows it only to signed-in people. */
  | { step: 'offered' | 'accepting'; preview: MachineGrantPreview | null }
  | { step: 'failed'; error: ReturnType<typeof inviteErrorKey> };

interface MachineInvitationCalls {
  isSignedIn: boolean;
  previewGrant(token: string): Promise<MachineGrantPreview>;
  redeemGrant(token: string): Promise<string>;
  reloadMachines(): Promise<readonly Machine[]>;
  /** Opens the sign-in, which leads back to this invitation. */
  signIn(): void;
  openMachine(machineId: string): void;
}

/** The model of an invitation's screen. After a sign-in or a sign-out, a new model is needed. */
export function createMachineInvitation(token: string, calls: MachineInvitationCalls) {
  const store = createStore<MachineInvitationState>()(() => ({ step: 'loading' }));
  const show = (state: MachineInvitationState) => store.setState(state, true);
  const requests = currentOnly();
  /** The preview that the visitor has accepted. */
  let accepted: MachineGrantPreview | null = null;
  /**
   * The machines from before the acceptance. A machine among them is not the offered one, even if its name and
   * owner are the same.
   */
  let idsBefore: string[] = [];

  /**
   * Looks for the offered machine in the list of machines. If the answer to the acceptance was lost, this
   * shows whether the acceptance has worked.
   */
  async function findAccepted(): Promise<Machine | undefined> {
    if (!accepted) return undefined;
    const { machineName, ownerName } = accepted;
    const machines = await calls.reloadMachines().catch(() => []);
    return machines.find(
      ({ id, name, ownerName: owner = '' }) =>
        name === machineName && owner === ownerName && !idsBefore.includes(id),
    );
  }

  async function fail(failure: unknown, isWanted: () => boolean): Promise<void> {
    const error = isDenied(failure) ? inviteErrorKey(failure) : null;
    // "Used" may also mean that this person has accepted the invitation, and only the answer was lost.
    const machine = !error || error === 'machine_invite_used' ? await findAccepted() : undefined;
    if (!isWanted()) return;
    if (machine) calls.openMachine(machine.id);
    else show(error ? { step: 'failed', error } : { step: 'unanswered' });
  }

  async function start(): Promise<void> {
    const isWanted = requests.begin();
    show({ step: 'loading' });
    try {
      const preview = await calls.previewGrant(token);
      if (isWanted()) show({ step: 'offered', preview });
    } catch (error) {
      const isPreviewWithheld = !calls.isSignedIn && apiErrorStatus(error) === 401;
      if (!isPreviewWithheld) await fail(error, isWanted);
      else if (isWanted()) show({ step: 'offered', preview: null });
    }
  }

  return {
    ...readable(store),
    start,
    stop: requests.cancel,

    async accept(): Promise<void> {
      const state = store.getState();
      if (state.step !== 'offered') return;
      if (!calls.isSignedIn) return calls.signIn();
      const isWanted = requests.begin();
      accepted = state.preview;
      idsBefore = useMachinesStore.getState().machines.map(({ id }) => id);
      show({ ...state, step: 'accepting' });
      try {
        const machineId = await calls.redeemGrant(token);
        // The invitation is used up now, even if the list of machines can't be loaded.
        await calls.reloadMachines().catch(() => {});
        if (isWanted()) calls.openMachine(machineId);
      } catch (error) {
        await fail(error, isWanted);
      }
    },
  };
}
