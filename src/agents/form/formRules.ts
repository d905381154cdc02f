import { desktopManagedRuntimes, runtimeChoices, supportedRuntime } from '@/agents/agentRuntimes';
import type { AgentSessionMode, AgentWorkspaceDraft } from '@/model/agent/agent';
import type { Machine, MachineAgentInfo } from '@/model/machine/machine';
import { modelSelectionValue } from '@/projects/launch/agentModels';
import { type AgentWorkspaceProject, onlyOf } from './formSurroundings';

/** What the form of an agent offers and fills in by itself, where the surfaces differ. */
export interface FormRules {
  /** The runtimes from which to choose on a machine. */
  offeredRuntimes(machine: Machine | undefined): string[];
  /** The one that comes with a machine as soon as the person chooses that. */
  runtimeOfMachine(offered: readonly string[]): string | undefined;
  /** The one with which a new agent begins in the project that was used last. */
  runtimeOfProject(project: AgentWorkspaceProject, offered: readonly string[]): string | null;
  /** The one that the form shows for a stored agent. */
  runtimeOfAgent(
    agent: AgentWorkspaceDraft,
    projects: readonly AgentWorkspaceProject[],
  ): string | null;
  /** The model with which a runtime begins. Null is the runtime's own default. */
  modelOfRuntime(runtime: MachineAgentInfo | undefined): string | null;
  /** The model of a new agent. Filled in here, a model that leaves no choice is no edit of the person's. */
  modelOfNewAgent(modelId: string | null, runtime: MachineAgentInfo | undefined): string | null;
  /** The session mode of an agent that changes to this runtime. */
  modeOnRuntime(mode: AgentSessionMode, runtime: MachineAgentInfo | undefined): AgentSessionMode;
}

/** A runtime with a choice of models has a default among them, so only a single one is ever named. */
export function desktopAgentDefaultModel(runtime: MachineAgentInfo | undefined): string | null {
  const only = onlyOf(runtime?.models ?? []);
  return only ? modelSelectionValue(only) : null;
}

export const PHONE_FORM: FormRules = {
  offeredRuntimes: runtimeChoices,
  runtimeOfMachine: ([first]) => first,
  runtimeOfProject: ({ agentType }) => supportedRuntime(agentType),
  runtimeOfAgent({ runtimeAdapter, machineId, workDir }, projects) {
    const home = projects.find(
      (project) => project.machineId === machineId && project.workDir === workDir,
    );
    return supportedRuntime(runtimeAdapter) ?? supportedRuntime((home ?? projects[0])?.agentType);
  },
  modelOfRuntime: () => null,
  modelOfNewAgent: (modelId, runtime) =>
    runtime?.models?.length === 1 ? desktopAgentDefaultModel(runtime) : modelId,
  // Whether the runtime can do it is found out by the machine's test.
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
