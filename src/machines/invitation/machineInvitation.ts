import { createStore } from 'zustand/vanilla';
import { currentOnly } from '@/model/async/currentOnly';
import { apiErrorStatus, isDenied } from '@/model/failure/apiErrorStatus';
import { errorMessage } from '@/model/failure/errorMessage';
import { isUnconfirmed, UnconfirmedChangeError } from '@/model/failure/unconfirmedChange';
import type { Machine } from '@/model/machine/machine';
import type { MachineGrantPreview } from '@/model/machine/machineGrant';
import { readable } from '@/model/screen/screenModel';
import type { FindAccepted } from '@/sync/account/clients/machineAccountClient';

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

export type MachineInvitationState =
  | { step: 'loading' }
  /** The service has not answered, so the invitation may still be valid. */
  | { step: 'unanswered' }
  /**
   * The preview is null if the service shows it only to signed-in people. "unconfirmed": nobody knows whether the
   * acceptance has worked, and the person can repeat it.
   */
  | { step: 'offered' | 'accepting' | 'unconfirmed'; preview: MachineGrantPreview | null }
  | { step: 'failed'; error: ReturnType<typeof inviteErrorKey> };

interface MachineInvitationCalls {
  isSignedIn: boolean;
  previewGrant(token: string): Promise<MachineGrantPreview>;
  redeemGrant(token: string, find: FindAccepted): Promise<string>;
  listMachines(): Promise<readonly Machine[]>;
  reloadMachines(): Promise<unknown>;
  /** Opens the sign-in, which leads back to this invitation. */
  signIn(): void;
  openMachine(machineId: string): void;
}

/** The model of an invitation's screen. After a sign-in or a sign-out, a new model is needed. */
export function createMachineInvitation(token: string, calls: MachineInvitationCalls) {
  const store = createStore<MachineInvitationState>()(() => ({ step: 'loading' }));
  const show = (state: MachineInvitationState) => store.setState(state, true);
  const requests = currentOnly();
  /** The account's machines when the page was opened. Null if the service didn't list them. */
  let machinesBefore: Promise<readonly Machine[] | null> | undefined;

  /** Finds the machine of an accepted invitation by its name and owner, which is all that a preview tells. */
  const finderOf =
    (preview: MachineGrantPreview | null): FindAccepted =>
    async (_wasRefused, failure) => {
      // "Used" may mean that this person has accepted the invitation, and only the answer was lost.
      if (isDenied(failure) && inviteErrorKey(failure) !== 'machine_invite_used') return undefined;
      const isOffered = ({ name, ownerName = '' }: Machine) =>
        name === preview?.machineName && ownerName === preview.ownerName;
      const offered = (await calls.listMachines()).filter(isOffered);
      const before = await machinesBefore;
      const isNew = ({ id }: Machine) => before && !before.some((machine) => machine.id === id);
      const found = offered.find(isNew);
      // The person had access to such a machine before. Nothing shows whether the invitation has renewed it.
      if (offered.length > 0 && !found) throw new UnconfirmedChangeError();
      return found?.id;
    };

  const fail = (failure: unknown) =>
    show(
      isDenied(failure)
        ? { step: 'failed', error: inviteErrorKey(failure) }
        : { step: 'unanswered' },
    );

  async function start(): Promise<void> {
    const isWanted = requests.begin();
    show({ step: 'loading' });
    if (calls.isSignedIn) machinesBefore ??= calls.listMachines().catch(() => null);
    try {
      const preview = await calls.previewGrant(token);
      if (isWanted()) show({ step: 'offered', preview });
    } catch (error) {
      if (!isWanted()) return;
      const isPreviewWithheld = !calls.isSignedIn && apiErrorStatus(error) === 401;
      if (isPreviewWithheld) show({ step: 'offered', preview: null });
      else fail(error);
    }
  }

  return {
    ...readable(store),
    start,
    stop: requests.cancel,

    async accept(): Promise<void> {
      const state = store.getState();
      if (state.step !== 'offered' && state.step !== 'unconfirmed') return;
      if (!calls.isSignedIn) return calls.signIn();
      const { preview } = state;
      const isWanted = requests.begin();
      show({ step: 'accepting', preview });
      try {
        const machineId = await calls.redeemGrant(token, finderOf(preview));
        // The invitation is used up now, even if the list of machines can't be loaded.
        await calls.reloadMachines().catch(() => {});
        if (isWanted()) calls.openMachine(machineId);
      } catch (error) {
        if (!isWanted()) return;
        if (isUnconfirmed(error)) show({ step: 'unconfirmed', preview });
        else fail(error);
      }
    },
  };
}
