/*
 * Holds the machines in memory, each with its owner and daemon, and the invitations that share
 * them with other accounts. An invitation is created, may be previewed, and is redeemed once; from
 * then on it serves as the guest's right of access. That right is worked out from the grants on
 * each call, so a revoked or expired grant loses its effect without any cleanup. Changes replace a
 * machine's record as a whole and are then announced to the owner and the current guests.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { PROJECT_FS_CAPABILITY } from '@/files/project-fs/projectFsProtocol';
import { isViewOnly } from '@/machines/presence/machineOwnership';
import type { Machine } from '@/model/machine/machine';
import type { Daemon } from '../daemon/daemon';
import type { OwnMachine } from '../daemon/updater';
import { HttpError } from '../errors';
import type { Outbox } from '../outbox';
import {
  DATA_EPOCH,
  PROTOCOL_VERSION,
  REPLICA_CAPABILITIES,
  REQUIRED_CAPABILITIES,
} from '../protocol';
import type { Accounts } from './accounts';

/** The daemon's version on a new machine, unless a test sets another. */
export const CLI_VERSION = '0.3.70';

export interface OwnedMachine {
  ownerId: string;
  /**
   * Replaced, not modified, on each change. Read it from the `OwnedMachine` again after a change,
   * because a record kept from before stays old.
   */
  record: Machine;
  daemon: Daemon;
}

/** An invitation to use a machine of somebody else. After its acceptance, `redeemed` is true. */
interface Grant {
  id: string;
  machineId: string;
  token: string;
  /**
   * Null until `redeem` fills in the account that accepted.
   */
  granteeId: string | null;
  granteeName: string | null;
  permission: 'use' | 'view';
  /**
   * Null means without end. The time limits the guest's access too, not only the acceptance.
   */
  expiresAt: string | null;
  revokedAt: string | null;
  createdAt: string;
  redeemed: boolean;
}

export class Machines {
  private readonly machines = new Map<string, OwnedMachine>();
  /**
   * Revoked, used and expired grants stay in this list, so whoever reads it has to filter them.
   */
  private grants: Grant[] = [];

  constructor(
    private readonly accounts: Accounts,
    private readonly outbox: Outbox,
  ) {}

  /**
   * Fields of `record` win over the defaults, and without a name the id is shown. Nobody is told
   * about the new machine.
   */
  add(ownerId: string, record: Partial<Machine> & { id: string }, daemon: Daemon): OwnedMachine {
    const machine: OwnedMachine = {
      ownerId,
      daemon,
      record: {
        name: record.id,
        os: 'macOS 15.5',
        agentList: [],
        paired: true,
        online: true,
        lastSeen: new Date().toISOString(),
        cliVersion: CLI_VERSION,
        autoUpgrade: 'patch',
        remoteAccessDisabledAt: null,
        sessionSyncProtocolVersion: PROTOCOL_VERSION,
        sessionSyncDataEpoch: DATA_EPOCH,
        sessionSyncCapabilities: [
          ...REQUIRED_CAPABILITIES,
          ...REPLICA_CAPABILITIES,
          PROJECT_FS_CAPABILITY,
        ],
        ...record,
      },
    };
    this.machines.set(record.id, machine);
    return machine;
  }

  get(id: string): OwnedMachine {
    const machine = this.machines.get(id);
    if (!machine) throw new HttpError(404, 'machine_not_found');
    return machine;
  }

  /**
   * For callers that can go on without the machine, where `get` would throw.
   */
  find(id: string): OwnedMachine | undefined {
    return this.machines.get(id);
  }

  all(): OwnedMachine[] {
    return [...this.machines.values()];
  }

  /**
   * An unknown machine gives 404 from `get`, a foreign one 403.
   */
  owned(accountId: string, id: string): OwnedMachine {
    const machine = this.get(id);
    if (machine.ownerId !== accountId) throw new HttpError(403, 'machine_forbidden');
    return machine;
  }

  /** The machines of an account and those shared with it, in the form that this account gets. */
  visibleTo(accountId: string): Machine[] {
    return this.all().flatMap(({ ownerId, record, daemon }): Machine[] => {
      const machine = { ...record, daemonInstallationId: daemon.installationId };
      if (ownerId === accountId)
        return [{ ...machine, ...this.sharingOf(record.id), role: 'owner' }];
      // The first accepted grant in the list decides the permission. Guests don't get the numbers
      // and names from `sharingOf`.
      const grant = this.accepted(record.id).find(({ granteeId }) => granteeId === accountId);
      if (!grant) return [];
      const ownerName = this.accounts.byId(ownerId)?.user.name ?? '';
      return [{ ...machine, role: 'granted', permission: grant.permission, ownerName }];
    });
  }

  /** Returns the machine if the account may do more than view it. */
  usableBy(accountId: string, id: string): Machine | undefined {
    return this.visibleTo(accountId).find((machine) => machine.id === id && !isViewOnly(machine));
  }

  setOnline(id: string, online: boolean): void {
    const machine = this.get(id);
    const lastSeen = new Date().toISOString();
    // The record has to change before `announceStatus`, which reads it again. `reconnected` comes
    // last, when the record already says that the machine is online.
    machine.record = { ...machine.record, online, lastSeen };
    if (!online) machine.daemon.streams.closeAll();
    this.announceStatus(id);
    if (online) machine.daemon.reconnected();
  }

  /** The machine is offline while its disk changes. */
  replaceDisk(id: string, replace: (daemon: Daemon) => void): void {
    const { daemon, record } = this.get(id);
    if (record.online) this.setOnline(id, false);
    replace(daemon);
    // The machine ends up online even if it was offline before. If `replace` throws, it stays
    // offline.
    this.setOnline(id, true);
  }

  change(id: string, patch: Partial<Machine>): void {
    const machine = this.get(id);
    machine.record = { ...machine.record, ...patch };
    // `setOnline` makes its own announcement, so a patch sends one status message either way.
    if (patch.online === undefined) this.announceStatus(id);
    else this.setOnline(id, patch.online);
  }

  /** What the machine's own daemon can find out about the machine, change and send. */
  forDaemon(id: string): OwnMachine {
    // The functions look the machine up by its id on each call, so they follow later changes of
    // record and grants.
    return {
      isOwner: (accountId) => this.get(id).ownerId === accountId,
      // Also true for an account that can't see the machine at all.
      isViewer: (accountId) => !this.usableBy(accountId, id),
      record: () => this.get(id).record,
      // After the machine's removal this does nothing, whereas `record` and `isOwner` throw.
      change: (patch) => this.find(id) && this.change(id, patch),
      sendEvent: (event, payload) => this.outbox.toFollowers(id, event, payload),
    };
  }

  announceStatus(id: string): void {
    const { record, daemon } = this.get(id);
    for (const accountId of this.audience(id)) {
      // The record has `lastSeen` as ISO text, but the event carries milliseconds:
      // "1970-01-01T00:00:01.000Z" is sent as 1000.
      this.outbox.toAccount(accountId, 'machine.status', {
        machineId: id,
        online: record.online,
        lastSeen: Date.parse(record.lastSeen),
        cliVersion: record.cliVersion,
        region: record.region,
        autoUpgrade: record.autoUpgrade,
        sessionSyncProtocolVersion: record.sessionSyncProtocolVersion,
        sessionSyncDataEpoch: record.sessionSyncDataEpoch,
        sessionSyncCapabilities: record.sessionSyncCapabilities,
        daemonInstallationId: daemon.installationId,
        remoteAccessDisabledAt: record.remoteAccessDisabledAt,
      });
    }
  }

  remove(id: string): void {
    // Has to be worked out before the deletion, because `audience` needs the machine and would
    // throw 404 afterwards.
    const audience = this.audience(id);
    this.get(id).daemon.close();
    this.machines.delete(id);
    for (const accountId of audience) {
      this.outbox.toAccount(accountId, 'machine.removed', { machineId: id });
    }
  }

  grantsOf(machineId: string): Omit<Grant, 'token' | 'machineId'>[] {
    // The token is left out, because whoever knows it can redeem an open invitation.
    return this.grants
      .filter((grant) => grant.machineId === machineId)
      .map(({ token, machineId: _, ...grant }) => grant);
  }

  share(
    machineId: string,
    expiresAt: string | null,
    permission: Grant['permission'] = 'use',
  ): Grant {
    const grant: Grant = {
      id: `grant_${randomUUID()}`,
      machineId,
      token: randomBytes(32).toString('base64url'),
      granteeId: null,
      granteeName: null,
      permission,
      expiresAt,
      revokedAt: null,
      createdAt: new Date().toISOString(),
      redeemed: false,
    };
    this.grants.push(grant);
    return grant;
  }

  revoke(machineId: string, grantId: string): void {
    const grant = this.grants.find(({ id }) => id === grantId);
    if (grant?.machineId !== machineId) throw new HttpError(404, 'grant_not_found');
    grant.revokedAt = new Date().toISOString();
    // A revoked guest is no longer in `audience`, so the event is sent directly. To the guest it
    // looks like a removed machine; an unredeemed grant has nobody to tell.
    if (grant.granteeId) this.outbox.toAccount(grant.granteeId, 'machine.removed', { machineId });
  }

  preview(token: string) {
    const { machineId, expiresAt } = this.invitation(token);
    const { ownerId, record } = this.get(machineId);
    const ownerName = this.accounts.byId(ownerId)?.user.name ?? '';
    return { ownerName, machineName: record.name, expiresAt };
  }

  redeem(accountId: string, token: string): string {
    const grant = this.invitation(token);
    // Checked before anything is written, so an owner who tries the invitation doesn't use it up.
    if (this.get(grant.machineId).ownerId === accountId) throw new HttpError(409, 'own_machine');
    grant.redeemed = true;
    grant.granteeId = accountId;
    // A copy of the name at this moment; a later change of nickname doesn't reach it.
    grant.granteeName = this.accounts.byId(accountId)?.user.name ?? '';
    return grant.machineId;
  }

  private invitation(token: string): Grant {
    const grant = this.grants.find((candidate) => candidate.token === token);
    if (!grant) throw new HttpError(404, 'machine_invite_not_found');
    // The order decides the error: a grant that was redeemed and then revoked is reported as
    // cancelled, and one that was redeemed and has since expired as used.
    if (grant.revokedAt) throw new HttpError(410, 'machine_invite_cancelled');
    if (grant.redeemed) throw new HttpError(409, 'machine_invite_used');
    if (isPast(grant.expiresAt)) throw new HttpError(410, 'machine_invite_expired');
    return grant;
  }

  private accepted(machineId: string): Grant[] {
    return this.grants.filter(
      (grant) =>
        grant.machineId === machineId &&
        grant.redeemed &&
        !grant.revokedAt &&
        !isPast(grant.expiresAt),
    );
  }

  private sharingOf(machineId: string) {
    const sharedWith = this.accepted(machineId).map(({ granteeName }) => granteeName ?? '');
    const pending = this.grantsOf(machineId).filter(
      (grant) => !grant.redeemed && !grant.revokedAt && !isPast(grant.expiresAt),
    );
    // With one redeemed, one open and one expired grant, both counts are 1.
    return { sharedCount: sharedWith.length, sharedWith, pendingShareCount: pending.length };
  }

  private audience(machineId: string): string[] {
    const grantees = this.accepted(machineId).flatMap(({ granteeId }) => granteeId ?? []);
    return [this.get(machineId).ownerId, ...grantees];
  }
}

/**
 * A time equal to the present one already counts as past.
 */
const isPast = (time: string | null) => time !== null && Date.parse(time) <= Date.now();
