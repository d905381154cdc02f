import { setTimeout as pause } from 'node:timers/promises';
import type { Machine } from '@/model/machine/machine';

/** The machine on which the daemon runs. */
export interface OwnMachine {
  isOwner(accountId: string): boolean;
  /** Whether the account may only view the machine. */
  isViewer(accountId: string): boolean;
  record(): Machine;
  /** Changes the machine's record, and reports the change to everybody who sees the machine. */
  change(patch: Partial<Machine>): void;
  /** Sends an event to everybody who follows the machine. */
  sendEvent(event: string, payload: Record<string, unknown>): void;
}

/** How an upgrade ends. With "restarting", the machine goes offline for its restart and doesn't come back. */
export type UpgradeEnd = 'success' | 'failed' | 'rolled_back' | 'restarting';

const BEATS_A_STAGE = 15;

/** Simulates an upgrade of the daemon, stage by stage. */
export class Updater {
  end: UpgradeEnd = 'success';
  isRunning = false;

  constructor(
    private readonly machine: OwnMachine,
    private readonly beat: number,
    private readonly closed: AbortSignal,
  ) {}

  start(version: string): void {
    this.isRunning = true;
    this.run(version)
      .catch(() => {})
      .finally(() => {
        this.isRunning = false;
      });
  }

  private async run(to: string): Promise<void> {
    const { end, machine } = this;
    const from = machine.record().cliVersion;
    await this.report('downloading', { version: to, progress: 0 });
    await this.report('downloading', { version: to, progress: 100 });
    if (end === 'failed') return this.report('failed', { error: 'No space left on the disk' });
    await this.report('installing');
    await this.report('restarting', { from, to });
    machine.change({ online: false });
    if (end === 'restarting') return;

    await this.waitForStage();
    machine.change({ online: true, cliVersion: end === 'success' ? to : from });
    if (end === 'rolled_back') {
      return this.report('rolled_back', { to: from, reason: 'The new version did not start' });
    }
    await this.report('starting', { from, to });
    await this.report('recovering', { from, to });
    await this.report('success', { to });
  }

  private async report(state: string, fields: Record<string, unknown> = {}): Promise<void> {
    await this.waitForStage();
    this.machine.sendEvent('upgrade', { machineId: this.machine.record().id, state, ...fields });
  }

  private waitForStage(): Promise<void> {
    return pause(this.beat * BEATS_A_STAGE, undefined, { signal: this.closed });
  }
}
