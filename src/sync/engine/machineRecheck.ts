import { currentOnly } from '@/model/async/currentOnly';
import type { SyncIndexStore } from '@/sync/engine/syncTypes';

const MACHINE_RECOVERY_RECHECK_MS = 5000;
const MACHINE_RECOVERY_WINDOW_MS = 30_000;

/**
 * After an outage, a machine may reconnect a little later than the phone. So the list of machines is fetched
 * again every 5 s, until the machine of the open chat is online, but for half a minute at most.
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
    const check = async () => {
      const isOnline = await this.isOnline(sessionId);
      const left = deadline - performance.now();
      if (isOnline || left <= 0 || !isCurrent()) return;
      this.timer = setTimeout(
        () => void this.refreshMachines().then(check, check),
        Math.min(MACHINE_RECOVERY_RECHECK_MS, left),
      );
    };
    void check();
  }

  cancel(): void {
    this.runs.cancel();
    clearTimeout(this.timer);
  }

  /** Also true if the session is not stored, because there is no machine to wait for then. */
  private async isOnline(sessionId: string): Promise<boolean> {
    const [session, machines] = await Promise.all([
      this.store.getSessionSyncTarget(sessionId).catch(() => undefined),
      this.store.getMachines().catch(() => []),
    ]);
    return !session || machines.some(({ id, online }) => online && id === session.machineId);
  }
}
