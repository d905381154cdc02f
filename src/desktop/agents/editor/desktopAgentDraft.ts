import {
  type AgentFormValues,
  agentWorkspaceRequiresValidation,
  draftOfValues,
  isDraftComplete,
} from '@/agents/form/agentDraft';
import {
  type AgentWorkspaceProject,
  type FormSurroundings,
  machineOf,
  projectsOn,
} from '@/agents/form/formSurroundings';
import {
  needsPermissionConfirmation,
  permissionConfirmation,
} from '@/agents/policy/permissionConfirmation';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import {
  agentInfoSupportsAgent,
  agentInfoSupportsExecutionMode,
} from '@/model/agent/agentAvailability';
import {
  DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY,
  managedAgentExecutionMode,
  resolveManagedAgentPermissionPolicy,
} from '@/model/agent/permissionPolicy';
import type { Machine, MachineAgentInfo } from '@/model/machine/machine';
import type { Session } from '@/model/session/session';
import { modelSelectionValue } from '@/projects/launch/agentModels';

const onlyOf = <Item>(items: readonly Item[]) => (items.length === 1 ? items[0] : undefined);

/** In the machine's order. */
export const desktopManagedRuntimes = (
  machine: Pick<Machine, 'agents'> | undefined,
): MachineAgentInfo[] => machine?.agents?.filter(agentInfoSupportsAgent) ?? [];

/** Null: the runtime's own default, which every runtime with a choice of models has. */
export function desktopAgentDefaultModel(runtime: MachineAgentInfo | undefined): string | null {
  const only = onlyOf(runtime?.models ?? []);
  return only ? modelSelectionValue(only) : null;
}

export const chosenRuntime = (
  { machineId, runtimeAdapter }: AgentFormValues,
  around: FormSurroundings,
): MachineAgentInfo | undefined =>
  desktopManagedRuntimes(machineOf(around, machineId)).find(({ type }) => type === runtimeAdapter);

/** The places in which the account works, each once, with what it last worked with there. */
export function desktopAgentProjects(sessions: readonly Session[]): AgentWorkspaceProject[] {
  const projects = new Map<string, AgentWorkspaceProject>();
  for (const { status, canManage, machineId, workDir, agentType, modelId = null } of sessions) {
    const place = `${machineId}\0${workDir}`;
    if (status !== 'active' || canManage === false || projects.has(place)) continue;
    projects.set(place, { machineId, workDir, agentType, modelId });
  }
  return [...projects.values()];
}

/** A new agent begins where the account last worked, with full access. */
export function newAgentValues(around: FormSurroundings): AgentFormValues {
  const [project] = around.projects;
  const machineId = project?.machineId ?? onlyOf(around.machines)?.id ?? '';
  const runtimes = desktopManagedRuntimes(machineOf(around, machineId));
  const runtime = runtimes.find(({ type }) => type === project?.agentType) ?? onlyOf(runtimes);
  const projectModel = runtime?.type === project?.agentType ? project?.modelId : null;
  return {
    displayName: '',
    description: '',
    systemPrompt: '',
    machineId,
    workDir: project?.workDir ?? '',
    runtimeAdapter: runtime?.type ?? null,
    modelId: projectModel ?? desktopAgentDefaultModel(runtime),
    sessionMode: 'standard',
    permissionPolicy: resolveManagedAgentPermissionPolicy(
      DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY,
    ),
  };
}

/** For a new agent: fills in what is open and leaves no choice. */
export function withOnlyChoices(
  values: AgentFormValues,
  around: FormSurroundings,
): AgentFormValues {
  const machineId = values.machineId || (onlyOf(around.machines)?.id ?? '');
  const runtime = values.runtimeAdapter
    ? undefined
    : onlyOf(desktopManagedRuntimes(machineOf(around, machineId)));
  const project = values.workDir.trim() ? undefined : projectsOn(around, machineId)[0];
  return {
    ...values,
    machineId,
    workDir: project?.workDir ?? values.workDir,
    ...(runtime && {
      runtimeAdapter: runtime.type,
      modelId: desktopAgentDefaultModel(runtime),
    }),
  };
}

export function withRuntime(
  values: AgentFormValues,
  runtime: MachineAgentInfo | undefined,
): AgentFormValues {
  const keepsMode = !runtime || runtime.supportsManagerMode === true;
  return {
    ...values,
    runtimeAdapter: runtime?.type ?? null,
    modelId: desktopAgentDefaultModel(runtime),
    sessionMode: keepsMode ? values.sessionMode : 'standard',
  };
}

export const withMachine = (
  values: AgentFormValues,
  machineId: string,
  around: FormSurroundings,
): AgentFormValues =>
  withRuntime(
    { ...values, machineId, workDir: projectsOn(around, machineId)[0]?.workDir ?? '' },
    onlyOf(desktopManagedRuntimes(machineOf(around, machineId))),
  );

/** What is to be saved; null when the machine can't run the agent so. */
export function prepareDesktopAgentDraft(
  values: AgentFormValues,
  around: FormSurroundings,
  saved: AgentWorkspaceDraft | null,
): AgentWorkspaceDraft | null {
  const draft = draftOfValues(values);
  if (!isDraftComplete(draft)) return null;
  // A new name needs no machine.
  if (saved && !agentWorkspaceRequiresValidation(saved, draft)) return draft;
  const runtime = chosenRuntime(values, around);
  const { permissionPolicy: policy, sessionMode } = draft;
  if (!runtime || !agentInfoSupportsExecutionMode(runtime, managedAgentExecutionMode(policy))) {
    return null;
  }
  if (sessionMode === 'manager' && runtime.supportsManagerMode !== true) return null;
  if (!needsPermissionConfirmation(policy, runtime)) return draft;
  const confirmation = permissionConfirmation(policy, runtime);
  return confirmation ? { ...draft, permissionConfirmation: confirmation } : null;
}
