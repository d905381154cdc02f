import { keyedQueue } from '@/model/async/keyedQueue';
import type { Machine, MachineAgentInfo } from '@/model/machine/machine';
import type { MachineStatus } from '@/model/machine/machineStatus';
import { type ReadList, readList, withKnownRecords } from '@/model/read/answers';
import { readMachine } from '@/model/read/readMachine';
import { toMs } from '@/model/text/time';
import { logFailure } from '@/sync/engine/logFailure';
import type { SyncEngineOptions } from '@/sync/engine/syncTypes';

export interface MachineStatusEvent extends MachineStatus {
  machineId: string;
  online: boolean;
  /** Epoch milliseconds, unlike the time in a machine's record; 0 when not told. */
  lastSeen: number;
}

export interface MachineAgentsEvent {
  machineId: string;
  agents?: MachineAgentInfo[];
  agentList?: string[];
}

export interface MachineList {
  machines: ReadList<Machine>;
  /** The moment at which the list was requested. */
  asked: number;
}

/** What a new list of machines changes in the rest of the account. */
interface InventoryEffects {
  /** Called before the list is stored, if it has a machine that the last list lacked. */
  onArrival(): Promise<void>;
  /** Removes everything that belongs to other machines. */
  keepOnly(machineIds: string[]): Promise<void>;
}

/**
 * The account's machines. Lists come over HTTP and events over the relay, so either can overtake the other.
 * Each request for a list and each event therefore gets a number, its moment. An event with a later moment
 * than the request counts more than the list.
 */
export class MachineInventory {
  private readonly turns = keyedQueue<'lists'>();
  private moment = 0;
  private newestList = 0;
  private known = new Set<string>();
  private knowsAll = true;
  /** Machines that have left the account, with the moment of their removal. Their status is ignored. */
  private readonly removed = new Map<string, number>();
  private readonly lastSeen = new Map<string, number>();
  /** The last event of each kind and machine. */
  private readonly told = new Map<string, { moment: number; apply(): void }>();

  constructor(
    private readonly options: Pick<SyncEngineOptions, 'store' | 'api' | 'onChange'>,
    private readonly effects: InventoryEffects,
  ) {}

  get knowsNone(): boolean {
    return this.known.size === 0;
  }

  /** Returns the function that shows the stored machines; null when they can't be read. */
  async readStored(): Promise<(() => void) | null> {
    const asked = this.moment;
    const machines = await this.options.store.getMachines().catch(() => null);
    if (!machines) return null;
    this.known = new Set(machines.map(({ id }) => id));
    return () => {
      this.options.onChange.onMachinesChange(machines);
      this.tellSince(asked);
    };
  }

  async fetchList(): Promise<MachineList> {
    const asked = ++this.moment;
    try {
      const answer = await this.options.api('/machines');
      return { machines: readList(answer, 'machines', readMachine), asked };
    } catch (error) {
      this.options.onChange.onListAnswer('machines', 'failed');
      throw error;
    }
  }

  /** Null without an answer. */
  async request(): Promise<MachineList | null> {
    try {
      return await this.fetchList();
    } catch (error) {
      logFailure('GET /machines failed', error);
      return null;
    }
  }

  /** Whether taking the list would drop a machine, with its sessions and conversations. */
  wouldDrop({ machines }: MachineList): boolean {
    const isListed = (id: string) => machines.some((machine) => machine.id === id);
    return !machines.dropped && ![...this.known].every(isListed);
  }

  /** Returns the ids of the account's machines; nothing while one of them cannot be read. */
  takeList({ machines: listed, asked }: MachineList): Promise<string[] | undefined> {
    const { store, onChange } = this.options;
    return this.turns.run('lists', async () => {
      if (asked < this.newestList) return this.knowsAll ? [...this.known] : undefined;
      this.newestList = asked;
      this.knowsAll = !listed.dropped;
      const held = listed.dropped ? await store.getMachines() : [];
      const machines = withKnownRecords(
        listed,
        held.filter(({ id }) => this.known.has(id)),
      ).filter(({ id }) => (this.removed.get(id) ?? 0) < asked);
      const ids = machines.map(({ id }) => id);
      if (ids.some((id) => !this.known.has(id))) await this.effects.onArrival();
      for (const id of this.known) if (!ids.includes(id)) this.markRemoved(id, asked);
      this.known = new Set(ids);
      for (const { id, lastSeen } of machines) {
        if ((this.removed.get(id) ?? 0) < asked) this.removed.delete(id);
        this.lastSeen.set(id, Math.max(this.lastSeen.get(id) ?? 0, toMs(lastSeen)));
      }
      await store.putMachines(machines);
      if (this.knowsAll) await this.effects.keepOnly(ids);
      onChange.onMachinesChange(machines);
      this.tellSince(asked);
      onChange.onListAnswer('machines', 'answered');
      if (this.knowsAll && this.knowsNone) {
        // Projects and sessions are on machines, so without machines these lists are empty too.
        onChange.onListAnswer('projects', 'answered');
        onChange.onListAnswer('sessions', 'answered');
      }
      return this.knowsAll ? ids : undefined;
    });
  }

  takeRemoval(machineId: string): void {
    this.takeStatus({ machineId, online: false, lastSeen: 0 });
    this.markRemoved(machineId, ++this.moment);
  }

  takeStatus(event: MachineStatusEvent): void {
    const { store, onChange } = this.options;
    const { machineId, online, lastSeen: at, ...status } = event;
    if (this.removed.has(machineId)) return;
    if (at > 0 && at < (this.lastSeen.get(machineId) ?? 0)) return;
    if (at > 0) this.lastSeen.set(machineId, at);
    this.tell(`status ${machineId}`, () => {
      store.updateMachineStatus(machineId, online, status).catch(() => {});
      onChange.onMachineStatus(machineId, online, status);
    });
  }

  takeAgents({ machineId, agents, agentList }: MachineAgentsEvent): void {
    const { store, onChange } = this.options;
    if (agents) {
      const types = agentList ?? agents.map(({ type }) => type);
      this.tell(`agents ${machineId}`, () => {
        store.updateMachineAgents(machineId, types, agents).catch(() => {});
        onChange.onMachineAgents(machineId, types, agents);
      });
    } else if (agentList) onChange.onMachineAgentList(machineId, agentList);
  }

  private tellSince(asked: number): void {
    for (const { moment, apply } of this.told.values()) if (moment > asked) apply();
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
