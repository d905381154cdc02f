import { keyedQueue } from '@/model/async/keyedQueue';
import type { Machine, MachineAgentInfo } from '@/model/machine';
import type { MachineStatusExtra } from '@/model/stores/machinesStore';
import { toMs } from '@/model/time';
import type { SyncEngineOptions } from '@/sync/engine/syncTypes';

export interface MachineStatusEvent
  extends MachineStatusExtra,
    Partial<Pick<Machine, 'online' | 'cliVersion' | 'region' | 'autoUpgrade'>> {
  machineId: string;
  /** Epoch milliseconds, unlike the time in a machine's record. */
  lastSeen?: unknown;
}

export interface MachineAgentsEvent {
  machineId: string;
  agents?: MachineAgentInfo[];
  agentList?: string[];
}

export interface MachineList {
  machines: Machine[];
  /** The moment at which it was asked for. */
  asked: number;
}

/** What follows for the rest of the account from a new list. */
export interface InventoryEffects {
  /** Before the list is stored: it has a machine that the last one lacked. */
  onArrival(): Promise<void>;
  /** Everything of other machines has to go. */
  keepOnly(machineIds: string[]): Promise<void>;
}

/**
 * The account's machines. Lists and events come over two roads, so both are numbered as moments:
 * what the relay has told since a list was asked for holds over that list.
 */
export class MachineInventory {
  private readonly turns = keyedQueue<'lists'>();
  private moment = 0;
  private newestList = 0;
  private known = new Set<string>();
  /** Machines that have left the account, with the moment of it; their status no longer counts. */
  private readonly removed = new Map<string, number>();
  private readonly lastSeen = new Map<string, number>();
  /** The last event of each kind and machine. */
  private readonly told = new Map<string, { moment: number; apply(): void }>();

  constructor(
    private readonly options: Pick<SyncEngineOptions, 'store' | 'api' | 'onChange'>,
    private readonly effects: InventoryEffects,
  ) {}

  async publishStored(): Promise<void> {
    const machines = await this.options.store.getMachines().catch(() => []);
    this.known = new Set(machines.map(({ id }) => id));
    this.options.onChange.onMachinesChange(machines);
  }

  /** Null without an answer. */
  async request(): Promise<MachineList | null> {
    const asked = ++this.moment;
    const answer = await this.options.api<{ machines?: Machine[] }>('/machines').catch((error) => {
      console.warn('[SyncEngine] GET /machines failed:', error);
      return null;
    });
    return Array.isArray(answer?.machines) ? { machines: answer.machines, asked } : null;
  }

  /** Gives the ids of the account's machines as they are now known. */
  takeList({ machines: listed, asked }: MachineList): Promise<string[]> {
    const { store, onChange } = this.options;
    return this.turns.run('lists', async () => {
      if (asked < this.newestList) return [...this.known];
      this.newestList = asked;
      const machines = listed.filter(({ id }) => (this.removed.get(id) ?? 0) < asked);
      const ids = machines.map(({ id }) => id);
      if (ids.some((id) => !this.known.has(id))) await this.effects.onArrival();
      for (const id of this.known) if (!ids.includes(id)) this.markRemoved(id, asked);
      this.known = new Set(ids);
      for (const { id, lastSeen } of machines) {
        if ((this.removed.get(id) ?? 0) < asked) this.removed.delete(id);
        this.lastSeen.set(id, Math.max(this.lastSeen.get(id) ?? 0, toMs(lastSeen)));
      }
      await store.putMachines(machines);
      await this.effects.keepOnly(ids);
      onChange.onMachinesChange(machines);
      for (const { moment, apply } of this.told.values()) if (moment > asked) apply();
      onChange.onMachinesRemoteResolved();
      return ids;
    });
  }

  takeRemoval(machineId: string): void {
    this.takeStatus({ machineId, online: false });
    this.markRemoved(machineId, ++this.moment);
  }

  takeStatus(event: MachineStatusEvent): void {
    const { store, onChange } = this.options;
    const { machineId, online, lastSeen, region, cliVersion, autoUpgrade, ...extra } = event;
    if (this.removed.has(machineId)) return;
    const at = Number(lastSeen) || 0;
    if (at > 0 && at < (this.lastSeen.get(machineId) ?? 0)) return;
    if (at > 0) this.lastSeen.set(machineId, at);
    const isOnline = online === true;
    this.tell(`status ${machineId}`, () => {
      const details = { ...extra, cliVersion, autoUpgrade };
      store.updateMachineStatus(machineId, isOnline, details).catch(() => {});
      onChange.onMachineStatus(machineId, isOnline, region, cliVersion, autoUpgrade, extra);
    });
  }

  takeAgents({ machineId, agents, agentList }: MachineAgentsEvent): void {
    const { store, onChange } = this.options;
    if (Array.isArray(agents)) {
      const types = Array.isArray(agentList)
        ? agentList
        : agents.map((agent) => agent?.type).filter((type) => typeof type === 'string');
      this.tell(`agents ${machineId}`, () => {
        store.updateMachineAgents(machineId, types, agents).catch(() => {});
        onChange.onMachineAgents(machineId, types, agents);
      });
    } else if (Array.isArray(agentList)) onChange.onMachineAgentList(machineId, agentList);
  }

  private tell(subject: string, apply: () => void): void {
    this.told.set(subject, { moment: ++this.moment, apply });
    apply();
  }

  private markRemoved(machineId: string, moment: number): void {
    this.known.delete(machineId);
    this.removed.set(machineId, moment);
    this.options.onChange.onMachineRemoved(machineId);
  }
}
