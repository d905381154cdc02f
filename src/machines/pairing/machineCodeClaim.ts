import { createStore } from 'zustand/vanilla';
import {
  type CodeRefusal,
  type InvitationLink,
  type MachineCode,
  REFUSED_CODE,
} from '@/machines/pairing/machineCode';
import { type Claim, createPairingClaim } from '@/machines/pairing/pairingClaim';
import { currentOnly } from '@/model/async/currentOnly';
import type { Machine } from '@/model/machine/machine';
import { readable } from '@/model/screen/screenModel';

type ClaimFailure =
  | typeof REFUSED_CODE.typed
  | 'pair_auth_expired'
  | 'failure_unconfirmed'
  | 'device_sign_in_unconfirmed'
  | 'setup_claim_refresh_failed'
  | 'setup_refresh_failed';

/**
 * typing ─ a pairing code ─▶ claiming ─▶ claimed ─ the list is read ─▶ confirmed
 *   ▲ └─ a link is opened       │           ▲ └─ no list, or machine is missing ─┐
 *   └──────── refused ──────────┘           └────────── read again ──────────────┘
 */
export interface MachineCodeState<Refusal = CodeRefusal> {
  input: string;
  claiming: boolean;
  reading: boolean;
  error: Refusal | ClaimFailure | null;
  /** Once this is set, no other code is accepted. */
  claimed: Claim | null;
  confirmed: boolean;
  /** The machines that were loaded last. */
  machines: Machine[] | null;
}

export interface MachineCodeCalls<Refusal = CodeRefusal> {
  read(text: string): MachineCode<Refusal>;
  claimPair(token: string): Promise<Claim>;
  /** The error to show if a claim has failed for another reason than a wrong code. */
  claimFailure?(error: unknown): Refusal | undefined;
  reloadMachines(): Promise<Machine[]>;
  /** False once another account is signed in. */
  isCurrent(): boolean;
  openInvitation(link: InvitationLink): void;
  onConfirmed?(claim: Claim): void;
  /**
   * If set, a claim is confirmed only when the loaded list contains its machine. By default it is
   * confirmed even if the list can't be loaded.
   */
  waitsForList?: boolean;
}

/** The field for pairing codes and invitation links. */
export function createMachineCodeClaim<Refusal = CodeRefusal>(calls: MachineCodeCalls<Refusal>) {
  const store = createStore<MachineCodeState<Refusal>>()(() => ({
    input: '',
    claiming: false,
    reading: false,
    error: null,
    claimed: null,
    confirmed: false,
    machines: null,
  }));
  const pairing = createPairingClaim(calls.claimPair);
  const reads = currentOnly();
  let hasLeft = false;
  const isHere = () => !hasLeft && calls.isCurrent();

  async function readMachines(): Promise<void> {
    const isNewest = reads.begin();
    const { claimed, confirmed } = store.getState();
    store.setState({ reading: true, error: null });
    const machines = await calls.reloadMachines().catch(() => null);
    if (!isNewest() || !isHere()) return;

    const isListed = machines?.some(({ id }) => id === claimed?.machineId) || !claimed?.machineId;
    if (calls.waitsForList && !(machines && isListed)) {
      const error = claimed ? 'setup_claim_refresh_failed' : 'setup_refresh_failed';
      store.setState({ reading: false, error });
      return;
    }
    store.setState({ reading: false, machines, confirmed: !!claimed });
    if (claimed && !confirmed) calls.onConfirmed?.(claimed);
  }

  async function claim(token: string): Promise<void> {
    store.setState({ claiming: true, error: null });
    try {
      const claimed = await pairing.claim(token);
      // If the person has left this screen, the other screens need the new machine all the same.
      if (!calls.isCurrent()) return;
      store.setState({ claimed });
      await readMachines();
    } catch (error) {
      if (isHere())
        store.setState({
          error: pairing.failureOf(token, error, calls.claimFailure?.(error) ?? REFUSED_CODE.typed),
        });
    } finally {
      store.setState({ claiming: false });
    }
  }

  return {
    ...readable(store),
    readMachines,

    start() {
      hasLeft = false;
    },

    stop() {
      hasLeft = true;
    },

    setInput: (input: string) =>
      store.setState(({ claimed, error }) => {
        // An error about the list of machines stays, because typing does not change it.
        const isAboutList = !!claimed || error === 'setup_refresh_failed';
        return { input, error: isAboutList ? error : null };
      }),

    async submit(): Promise<void> {
      const { input, claiming, claimed } = store.getState();
      if (claiming || claimed) return;
      const code = calls.read(input);
      if (code.kind === 'pair') return claim(code.token);
      if (code.kind === 'refused') return store.setState({ error: code.reason });
      // With `waitsForList`, the error may be about the list of machines. It still applies, so it stays.
      if (!calls.waitsForList) store.setState({ error: null });
      calls.openInvitation(code);
    },
  };
}
