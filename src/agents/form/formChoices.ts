import { runtimeChoices } from '@/agents/agentRuntimes';
import type { AgentFormValues } from './agentDraft';
import {
  type AgentWorkspaceProject,
  type FormSurroundings,
  machineOf,
  projectsOn,
} from './formSurroundings';

export type FormChoice =
  | { type: 'machine'; machineId: string }
  | { type: 'runtime'; runtimeAdapter: string }
  | { type: 'project'; project: AgentWorkspaceProject }
  /** Of the fields on which no other depends. */
  | { type: 'fields'; fields: Partial<Omit<AgentFormValues, 'machineId' | 'runtimeAdapter'>> };

/** The values after something that the person did. */
export function applyChoice(
  values: AgentFormValues,
  choice: FormChoice,
  around: FormSurroundings,
): AgentFormValues {
  switch (choice.type) {
    case 'fields':
      return { ...values, ...choice.fields };
    case 'runtime':
      return { ...values, runtimeAdapter: choice.runtimeAdapter, modelId: null };
    case 'machine': {
      const { machineId } = choice;
      const [runtimeAdapter = null] = runtimeChoices(machineOf(around, machineId));
      const workDir = projectsOn(around, machineId)[0]?.workDir ?? '';
      return { ...values, machineId, runtimeAdapter, modelId: null, workDir };
    }
    case 'project': {
      const { machineId, workDir, agentType, modelId } = choice.project;
      const moved = { ...values, machineId, workDir };
      const offered = runtimeChoices(machineOf(around, machineId));
      if (offered.some((type) => type === values.runtimeAdapter)) return moved;
      const [runtimeAdapter = null] = offered;
      return { ...moved, runtimeAdapter, modelId: runtimeAdapter === agentType ? modelId : null };
    }
  }
}

const onlyOf = <Item>(items: readonly Item[]) => (items.length === 1 ? items[0] : undefined);

/** For a new agent: fills in what is open and leaves no choice. */
export function withAutomaticChoices(
  values: AgentFormValues,
  around: FormSurroundings,
): AgentFormValues {
  const machineId = values.machineId || (onlyOf(around.machines)?.id ?? '');
  const onlyRuntime = onlyOf(runtimeChoices(machineOf(around, machineId))) ?? null;
  const project = values.workDir.trim() ? undefined : projectsOn(around, machineId)[0];
  return {
    ...values,
    machineId,
    runtimeAdapter: values.runtimeAdapter ?? onlyRuntime,
    workDir: project?.workDir ?? values.workDir,
  };
}
