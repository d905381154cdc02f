import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { apiErrorStatus, isDenied } from '@/model/failure/apiErrorStatus';
import { errorMessage } from '@/model/failure/errorMessage';
import type { Machine } from '@/model/machine/machine';
import type { MachineGrantPreview } from '@/model/machine/machineGrant';
import { readable } from '@/model/screen/screenModel';
import { useMachinesStore } from '@/model/stores/machinesStore';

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

type MachineInvitationState =
  | { step: 'loading' }
  /** The service has said nothing about the invitation, which may well be good. */
  | { step: 'unanswered' }
  /** Without a preview: the service shows it only to those who are signed in. */
  | { step: 'offered' | 'accepting'; preview: MachineGrantPreview | null }
  | { step: 'failed'; error: ReturnType<typeof inviteErrorKey> };

interface MachineInvitationCalls {
  isSignedIn: boolean;
  previewGrant(token: string): Promise<MachineGrantPreview>;
  redeemGrant(token: string): Promise<string>;
  reloadMachines(): Promise<readonly Machine[]>;
  /** Leads to the sign-in, and from there back to this invitation. */
  signIn(): void;
  openMachine(machineId: string): void;
}

/** One invitation as one visitor sees it: a sign-in or a sign-out needs a new model. */
export function createMachineInvitation(token: string, calls: MachineInvitationCalls) {
  const store = createStore<MachineInvitationState>()(() => ({ step: 'loading' }));
  const show = (state: MachineInvitationState) => store.setState(state, true);
  const requests = currentOnly();
  /** What the visitor has said yes to. */
  let accepted: MachineGrantPreview | null = null;
  /** One of these may have the same name and owner, and is still another machine. */
  let earlierIds: string[] = [];

  /** Only the list tells that a call has worked whose answer was lost. */
  async function findAccepted(): Promise<Machine | undefined> {
    if (!accepted) return undefined;
    const { machineName, ownerName } = accepted;
    const machines = await calls.reloadMachines().catch(() => []);
    return machines.find(
      ({ id, name, ownerName: owner = '' }) =>
        name === machineName && owner === ownerName && !earlierIds.includes(id),
    );
  }

  async function fail(failure: unknown, isWanted: () => boolean): Promise<void> {
    const error = isDenied(failure) ? inviteErrorKey(failure) : null;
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
      const isKeptBack = !calls.isSignedIn && apiErrorStatus(error) === 401;
      if (!isKeptBack) await fail(error, isWanted);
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
      earlierIds = useMachinesStore.getState().machines.map(({ id }) => id);
      show({ ...state, step: 'accepting' });
      try {
        const machineId = await calls.redeemGrant(token);
        // The invitation is used up now, and a later list brings the machine.
        await calls.reloadMachines().catch(() => {});
        if (isWanted()) calls.openMachine(machineId);
      } catch (error) {
        await fail(error, isWanted);
      }
    },
  };
}
