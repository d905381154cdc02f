import { desktopManagedRuntimes } from '@/agents/agentRuntimes';
import type { MachineAgentInfo } from '@/model/machine/machine';
import type { AgentFormValues } from './agentDraft';
import {
  type AgentWorkspaceProject,
  type AvailablePlaces,
  machineOf,
  onlyOf,
  projectsOn,
} from './availablePlaces';
import type { FormRules } from './formRules';

export type FormChoice =
  | { type: 'machine'; machineId: string }
  | { type: 'runtime'; runtimeAdapter: string }
  | { type: 'project'; project: AgentWorkspaceProject }
  /** Fields on which no other field depends. */
  | { type: 'fields'; fields: Partial<Omit<AgentFormValues, 'machineId' | 'runtimeAdapter'>> };

/** The selected runtime. Undefined if the machine does not offer or describe it. */
export const chosenRuntime = (
  { machineId, runtimeAdapter }: AgentFormValues,
  available: AvailablePlaces,
): MachineAgentInfo | undefined =>
  desktopManagedRuntimes(machineOf(available, machineId)).find(
    ({ type }) => type === runtimeAdapter,
  );

/** Changes the runtime, and resets the model and manager settings, which belong to the old runtime. */
export function withRuntime(
  values: AgentFormValues,
  runtimeAdapter: string | null,
  available: AvailablePlaces,
  rules: FormRules,
): AgentFormValues {
  const changed = { ...values, runtimeAdapter };
  const runtime = chosenRuntime(changed, available);
  return {
    ...changed,
    modelId: rules.modelOfRuntime(runtime),
    sessionMode: rules.modeOnRuntime(values.sessionMode, runtime),
    managerConfig: null,
  };
}

/** The values after a choice by the person. */
export function applyChoice(
  values: AgentFormValues,
  choice: FormChoice,
  available: AvailablePlaces,
  rules: FormRules,
): AgentFormValues {
  switch (choice.type) {
    case 'fields':
      return { ...values, ...choice.fields };
    case 'runtime':
      return withRuntime(values, choice.runtimeAdapter, available, rules);
    case 'machine': {
      const { machineId } = choice;
      const workDir = projectsOn(available, machineId)[0]?.workDir ?? '';
      const offered = rules.offeredRuntimes(machineOf(available, machineId));
      const runtime = rules.runtimeOfMachine(offered) ?? null;
      return withRuntime({ ...values, machineId, workDir }, runtime, available, rules);
    }
    case 'project': {
      const { machineId, workDir, agentType, modelId } = choice.project;
      const moved = { ...values, machineId, workDir };
      const offered = rules.offeredRuntimes(machineOf(available, machineId));
      // The runtime stays selected if the project's machine has it too.
      if (offered.some((type) => type === values.runtimeAdapter)) return moved;
      const runtime = rules.runtimeOfMachine(offered) ?? null;
      const changed = withRuntime(moved, runtime, available, rules);
      return runtime === agentType ? { ...changed, modelId } : changed;
    }
  }
}

/**
 * Completes the values of a new agent. Selects the machine and the runtime if there is only one to choose,
 * and fills in the folder of the machine's last used project.
 */
export function withAutomaticChoices(
  values: AgentFormValues,
  available: AvailablePlaces,
  rules: FormRules,
): AgentFormValues {
  const machineId = values.machineId || (onlyOf(available.machines)?.id ?? '');
  const project = values.workDir.trim() ? undefined : projectsOn(available, machineId)[0];
  const placed = { ...values, machineId, workDir: project?.workDir ?? values.workDir };
  const only = onlyOf(rules.offeredRuntimes(machineOf(available, machineId)));
  const filled =
    only && !values.runtimeAdapter ? withRuntime(placed, only, available, rules) : placed;
  const runtime = chosenRuntime(filled, available);
  return { ...filled, modelId: rules.modelOfNewAgent(filled.modelId, runtime) };
}
