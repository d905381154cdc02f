import { createStore } from 'zustand/vanilla';
import { describeFailed, describeFailure } from '@/i18n/describeFailure';
import { i18n } from '@/i18n/setup';
import { type Expiry, expiryTime } from '@/machines/sharing/grantRules';
import { currentOnly } from '@/model/async/currentOnly';
import type { MachineGrant, MachineInvite } from '@/model/machine/machineGrant';
import { readable } from '@/model/screen/screenModel';

export interface MachineSharingState {
  grants: MachineGrant[];
  list: 'loading' | 'loaded' | 'failed';
  refreshing: boolean;
  loadFailure: string | null;
  createFailure: string | null;
  isInviting: boolean;
  expiry: Expiry;
  creating: boolean;
  invite: MachineInvite | null;
  revokingIds: string[];
  revokeFailure: string | null;
}

export interface MachineSharingCalls {
  listGrants(machineId: string): Promise<MachineGrant[]>;
  createGrant(machineId: string, expiresAt?: string): Promise<MachineInvite>;
  revokeGrant(machineId: string, grantId: string): Promise<void>;
  /** Called after a change, because a machine's record contains the number of its shares. */
  reloadMachines(): Promise<unknown>;
  /** If the confirmation dialog is closed by now, the caller has to show the failure itself. */
  onRevokeFailed(text: string): void;
  /** Called if an invitation could not be created after its dialog was closed. */
  onInviteFailed(text: string): void;
  /** False once another account is signed in. */
  isCurrent(): boolean;
}

export type MachineSharingModel = ReturnType<typeof createMachineSharing>;

/** The people with whom an owner shares a machine, and the open invitations. */
export function createMachineSharing(machineId: string, calls: MachineSharingCalls) {
  const store = createStore<MachineSharingState>()(() => ({
    grants: [],
    list: 'loading',
    refreshing: false,
    loadFailure: null,
    createFailure: null,
    isInviting: false,
    expiry: '7d',
    creating: false,
    invite: null,
    revokingIds: [],
    revokeFailure: null,
  }));
  const { getState, setState } = store;
  const loads = currentOnly();
  /**
   * The ids of revoked grants. They are taken out of every loaded list, because a list that was requested
   * before the revocation still contains them.
   */
  const revoked = new Set<string>();
  const withoutRevoked = (grants: MachineGrant[]) => grants.filter(({ id }) => !revoked.has(id));
  const reloadQuietly = () => calls.reloadMachines().catch(() => {});

  async function load(): Promise<void> {
    const isWanted = loads.begin();
    setState({ list: 'loading', loadFailure: null });
    try {
      const grants = await calls.listGrants(machineId);
      if (isWanted()) setState({ list: 'loaded', grants: withoutRevoked(grants) });
    } catch (error) {
      const loadFailure = describeFailure(error, i18n.t('machine_share_load_failed'));
      if (isWanted()) setState({ list: 'failed', loadFailure });
    }
  }

  return {
    ...readable(store),
    start: load,
    load,

    async refresh(): Promise<void> {
      setState({ refreshing: true });
      await Promise.all([load(), reloadQuietly()]);
      setState({ refreshing: false });
    },

    openInviting: () => setState({ isInviting: true, invite: null, createFailure: null }),

    /** Loads the grants again, because the invited person may have accepted while the invitation was shown. */
    closeInviting(): void {
      setState({ isInviting: false });
      if (getState().invite && calls.isCurrent()) void load();
    },

    chooseExpiry: (expiry: Expiry) => setState({ expiry }),

    async createInvite(): Promise<void> {
      if (getState().creating) return;
      setState({ creating: true, createFailure: null });
      try {
        const invite = await calls.createGrant(machineId, expiryTime(getState().expiry));
        setState({ creating: false, invite });
      } catch (error) {
        const failed = i18n.t('grant_create_failed');
        setState({ creating: false, createFailure: describeFailure(error, failed) });
        if (!getState().isInviting && calls.isCurrent())
          calls.onInviteFailed(describeFailed(failed, error));
        return;
      }
      // The invitation is valid even if the lists can't be loaded now.
      if (calls.isCurrent()) await Promise.all([load(), reloadQuietly()]);
    },

    clearRevokeFailure: () => setState({ revokeFailure: null }),

    /** Returns whether the grant is revoked. */
    async revoke(grantId: string): Promise<boolean> {
      if (revoked.has(grantId) || getState().revokingIds.includes(grantId)) return false;
      setState(({ revokingIds }) => ({
        revokingIds: [...revokingIds, grantId],
        revokeFailure: null,
      }));
      try {
        await calls.revokeGrant(machineId, grantId);
        revoked.add(grantId);
        if (calls.isCurrent()) void reloadQuietly();
      } catch (error) {
        const text = describeFailure(error);
        setState({ revokeFailure: text });
        if (calls.isCurrent()) calls.onRevokeFailed(text);
      }
      setState(({ grants, invite, revokingIds }) => ({
        grants: withoutRevoked(grants),
        invite: invite && revoked.has(invite.grantId) ? null : invite,
        revokingIds: revokingIds.filter((id) => id !== grantId),
      }));
      return revoked.has(grantId);
    },
  };
}
