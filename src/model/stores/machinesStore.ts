import { create } from 'zustand';
import { listAnswers } from '@/model/account/listAnswers';
import {
  filterAvailableAgentInfos,
  filterAvailableAgentTypes,
} from '@/model/agent/agentAvailability';
import type { Machine, MachineAgentInfo } from '@/model/machine/machine';
import { type MachineStatus, reportedStatus } from '@/model/machine/machineStatus';
import { deepEqual } from '@/model/value/deepEqual';
import { ownValue } from '@/model/value/ownValue';

/** Progress of a daemon's upgrade, as the relay reports it. */
export interface MachineUpgradeEvent {
  machineId: string;
  state: string;
  from?: string;
  to?: string;
  reason?: string;
  error?: string;
  version?: string;
  progress?: number;
}

export interface MachineUpgradeState extends Omit<MachineUpgradeEvent, 'machineId'> {
  /** Epoch milliseconds. */
  receivedAt: number;
}

interface MachinesState {
  machines: Machine[];
  /** True until the first list of machines is in the store. */
  loading: boolean;
  /**
   * Whether the service has listed the machines since the sign-in. Copied from `listAnswers`.
   */
  remoteResolved: boolean;
  /** The last upgrade event of each machine. */
  upgradeStates: Record<string, MachineUpgradeState>;
}

interface MachinesActions {
  setMachines: (machines: Machine[]) => void;
  /** Hides the machines of an account that may no longer see them. */
  forbidMachines: () => void;
  /** Fields that are missing in `status` keep their values. */
  updateMachineStatus: (id: string, online: boolean, status?: MachineStatus) => void;
  updateMachineCliVersion: (id: string, cliVersion: string) => void;
  updateMachineAgentList: (id: string, agentList: string[]) => void;
  updateMachineAgents: (id: string, agentList: string[], agents: MachineAgentInfo[]) => void;
  handleUpgradeEvent: (event: MachineUpgradeEvent) => void;
  renameMachine: (id: string, name: string) => void;
  removeMachine: (id: string) => void;
  setLoading: (loading: boolean) => void;
}

type MachinesStore = MachinesState & MachinesActions;

/**
 * The fields of an upgrade event that are stored, by the event's state. Each event replaces all fields of the
 * previous event.
 */
const UPGRADE_FIELDS: Record<string, (keyof MachineUpgradeEvent)[]> = {
  success: ['to'],
  healthy: ['to'],
  rolledback: ['to', 'reason'],
  rolled_back: ['to', 'reason'],
  failed: ['error'],
  recovery_failed: ['error'],
  downloading: ['version', 'progress'],
  restarting: ['from', 'to'],
  starting: ['from', 'to'],
  recovering: ['from', 'to'],
};

export const useMachinesStore = create<MachinesStore>()((set) => ({
  machines: [],
  loading: true,
  remoteResolved: false,
  upgradeStates: {},

  setMachines: (list) =>
    set((state) => {
      const machines = list.map(sanitizeMachine);
      const isShown = !state.loading && deepEqual(machines, state.machines);
      return isShown ? state : { machines, loading: false };
    }),

  forbidMachines() {
    listAnswers.setState({ machines: 'refused' });
    set({ machines: [], loading: false });
  },

  updateMachineStatus: (id, online, status = {}) =>
    set((state) =>
      changeMachine(state, id, (machine) => ({ ...machine, ...reportedStatus(status), online })),
    ),

  updateMachineCliVersion: (id, cliVersion) =>
    set((state) => changeMachine(state, id, (machine) => ({ ...machine, cliVersion }))),

  updateMachineAgentList: (id, agentList) =>
    set((state) =>
      changeMachine(state, id, (machine) => sanitizeMachine({ ...machine, agentList })),
    ),

  updateMachineAgents: (id, agentList, agents) =>
    set((state) =>
      changeMachine(state, id, (machine) => sanitizeMachine({ ...machine, agentList, agents })),
    ),

  handleUpgradeEvent: (event) =>
    set((state) => {
      const upgraded = event.state === 'success' || event.state === 'healthy';
      const cliVersion = upgraded ? event.to : undefined;
      return {
        ...(cliVersion &&
          changeMachine(state, event.machineId, (machine) => ({ ...machine, cliVersion }))),
        upgradeStates: { ...state.upgradeStates, [event.machineId]: toUpgradeState(event) },
      };
    }),

  renameMachine: (id, name) =>
    set((state) => changeMachine(state, id, (machine) => ({ ...machine, name }))),

  removeMachine: (id) =>
    set((state) => ({ machines: state.machines.filter((machine) => machine.id !== id) })),

  setLoading: (loading) => set({ loading }),
}));

/** The newest record of a machine, if the account has this machine. */
export const machineById = (machineId: string | undefined): Machine | undefined =>
  useMachinesStore.getState().machines.find(({ id }) => id === machineId);

/** Like `machineById`, for a component: it renders again when the record changes. */
export const useMachineById = (machineId: string | null | undefined): Machine | undefined =>
  useMachinesStore(({ machines }) => machines.find(({ id }) => id === machineId));

/**
 * The machines that the service has listed. Undefined before the service's first answer, and while the
 * service refuses the list.
 */
export function listedMachines(): readonly Machine[] | undefined {
  const { machines, remoteResolved } = useMachinesStore.getState();
  return remoteResolved ? machines : undefined;
}

listAnswers.subscribe(({ machines }, before) => {
  if (machines !== before.machines) {
    useMachinesStore.setState({ remoteResolved: machines === 'answered' });
  }
});

function changeMachine(
  state: MachinesStore,
  id: string,
  change: (machine: Machine) => Machine,
): Partial<MachinesState> {
  if (!state.machines.some((machine) => machine.id === id)) return state;
  return {
    machines: state.machines.map((machine) => (machine.id === id ? change(machine) : machine)),
  };
}

/** Removes the agents that this client does not offer. */
function sanitizeMachine(machine: Machine): Machine {
  return {
    ...machine,
    agentList: filterAvailableAgentTypes(machine.agentList),
    ...(machine.agents && { agents: filterAvailableAgentInfos(machine.agents) }),
  };
}

function toUpgradeState(event: MachineUpgradeEvent): MachineUpgradeState {
  const fields = ownValue(UPGRADE_FIELDS, event.state) ?? [];
  return {
    state: event.state,
    receivedAt: Date.now(),
    ...Object.fromEntries(
      fields.flatMap((field) => (event[field] === undefined ? [] : [[field, event[field]]])),
    ),
  };
}

/** Whether the service has listed the account's machines, and the given machine is not in the list. */
export function isMachineUnlisted(machineId: string | undefined): boolean {
  const machines = listedMachines();
  return !!machineId && !!machines && !machines.some(({ id }) => id === machineId);
}

/**
 * Whether the machine of the account's own session was removed. The service still lists such a session, but
 * its messages can't be loaded and nothing can be sent.
 */
export const hasRemovedMachine = (
  session: { userId: string; machineId: string } | undefined,
  accountId: string,
): boolean => session?.userId === accountId && isMachineUnlisted(session.machineId);
