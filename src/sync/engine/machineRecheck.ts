import { currentOnly } from '@/model/async/currentOnly';
import type { SyncIndexStore } from '@/sync/engine/syncTypes';

const MACHINE_RECOVERY_RECHECK_MS = 5000;
const MACHINE_RECOVERY_WINDOW_MS = 30_000;

/**
 * After an outage a machine may be back a little later than the phone. So the machines are asked for
 * again for half a minute, until the machine of the open chat is online.
 */
export class MachineRecheck {
  private readonly runs = currentOnly();
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly store: SyncIndexStore,
    private readonly refreshMachines: () => Promise<void>,
  ) {}

  start(sessionId: string): void {
    this.cancel();
    const isCurrent = this.runs.begin();
    const deadline = performance.now() + MACHINE_RECOVERY_WINDOW_MS;
    const look = async () => {
      const isOnline = await this.isOnline(sessionId);
      const left = deadline - performance.now();
      if (isOnline || left <= 0 || !isCurrent()) return;
      this.timer = setTimeout(
        () => void this.refreshMachines().then(look, look),
        Math.min(MACHINE_RECOVERY_RECHECK_MS, left),
      );
    };
    void look();
  }

  cancel(): void {
    this.runs.cancel();
    clearTimeout(this.timer);
  }

  /** True also for a session that is not stored: it has no machine to wait for. */
  private async isOnline(sessionId: string): Promise<boolean> {
    const [session, machines] = await Promise.all([
      this.store.getSessionSyncTarget(sessionId).catch(() => undefined),
      this.store.getMachines().catch(() => []),
    ]);
    return !session || machines.some(({ id, online }) => online && id === session.machineId);
  }
}
