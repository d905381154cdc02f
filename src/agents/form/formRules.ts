import { desktopManagedRuntimes, runtimeChoices, supportedRuntime } from '@/agents/agentRuntimes';
import type { AgentSessionMode, AgentWorkspaceDraft } from '@/model/agent/agent';
import type { Machine, MachineAgentInfo } from '@/model/machine/machine';
import { modelSelectionValue } from '@/projects/launch/agentModels';
import { type AgentWorkspaceProject, onlyOf } from './availablePlaces';

/** The differences between phone and desktop in what an agent's form offers and selects automatically. */
export interface FormRules {
  /** The runtimes that can be chosen on a machine. */
  offeredRuntimes(machine: Machine | undefined): string[];
  /** The runtime that is selected when the person chooses a machine. */
  runtimeOfMachine(offered: readonly string[]): string | undefined;
  /** The runtime that is selected for a new agent in the last used project. */
  runtimeOfProject(project: AgentWorkspaceProject, offered: readonly string[]): string | null;
  /** The runtime that is shown for a stored agent. */
  runtimeOfAgent(
    agent: AgentWorkspaceDraft,
    projects: readonly AgentWorkspaceProject[],
  ): string | null;
  /** The model that is selected when a runtime is chosen. Null: the runtime's own default. */
  modelOfRuntime(runtime: MachineAgentInfo | undefined): string | null;
  /** The model of a new agent. A model that is selected automatically doesn't count as an edit. */
  modelOfNewAgent(modelId: string | null, runtime: MachineAgentInfo | undefined): string | null;
  /** The session mode after a change to this runtime. */
  modeOnRuntime(mode: AgentSessionMode, runtime: MachineAgentInfo | undefined): AgentSessionMode;
}

/** The model's id if there is only one. A runtime with several models has a default of its own. */
export function desktopAgentDefaultModel(runtime: MachineAgentInfo | undefined): string | null {
  const only = onlyOf(runtime?.models ?? []);
  return only ? modelSelectionValue([only], only) : null;
}

export const PHONE_FORM: FormRules = {
  offeredRuntimes: runtimeChoices,
  runtimeOfMachine: ([first]) => first,
  runtimeOfProject: ({ agentType }) => supportedRuntime(agentType),
  runtimeOfAgent({ runtimeAdapter, machineId, workDir }, projects) {
    // A runtime that this version of the app doesn't know stays, so that a new name doesn't replace it. If the
    // agent has none, the form shows the runtime of the agent's project, or else of the last used project.
    const home = projects.find(
      (project) => project.machineId === machineId && project.workDir === workDir,
    );
    return runtimeAdapter || supportedRuntime((home ?? projects[0])?.agentType);
  },
  modelOfRuntime: () => null,
  modelOfNewAgent: (modelId, runtime) =>
    runtime?.models?.length === 1 ? desktopAgentDefaultModel(runtime) : modelId,
  // The mode stays. If the runtime doesn't support it, the machine's test says so.
  modeOnRuntime: (mode) => mode,
};

export const DESKTOP_FORM: FormRules = {
  offeredRuntimes: (machine) => desktopManagedRuntimes(machine).map(({ type }) => type),
  runtimeOfMachine: onlyOf,
  runtimeOfProject: ({ agentType }, offered) => offered.find((type) => type === agentType) ?? null,
  runtimeOfAgent: ({ runtimeAdapter }) => runtimeAdapter,
  modelOfRuntime: desktopAgentDefaultModel,
  modelOfNewAgent: (modelId) => modelId,
  modeOnRuntime: (mode, runtime) =>
    !runtime || runtime.supportsManagerMode === true ? mode : 'standard',
};
