import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import {
  DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY,
  resolveManagedAgentPermissionPolicy,
} from '@/model/agent/permissionPolicy';
import type { AgentFormValues } from './agentDraft';
import { type AvailablePlaces, machineOf } from './availablePlaces';
import { withRuntime } from './formChoices';
import type { FormRules } from './formRules';

/** The values of a new agent before any machine or project is known. It gets full access. */
export const newAgentValues = (): AgentFormValues => ({
  displayName: '',
  description: '',
  systemPrompt: '',
  machineId: '',
  runtimeAdapter: null,
  workDir: '',
  modelId: null,
  sessionMode: 'standard',
  managerConfig: null,
  permissionPolicy: resolveManagedAgentPermissionPolicy(
    DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY,
  ),
});

/**
 * Suggests the last used project for a new agent: its machine, folder, runtime and model. What was suggested before
 * stays, because the person has seen it. Only what is still missing is added.
 */
export function withSuggestedProject(
  values: AgentFormValues,
  available: AvailablePlaces,
  rules: FormRules,
): AgentFormValues {
  const { machineId, workDir, runtimeAdapter } = values;
  if (workDir && runtimeAdapter) return values;
  const project = available.projects.find(
    (each) =>
      machineOf(available, each.machineId) &&
      (!machineId || each.machineId === machineId) &&
      (!workDir || each.workDir === workDir),
  );
  if (!project) return values;
  const placed = { ...values, machineId: project.machineId, workDir: project.workDir };
  const offered = rules.offeredRuntimes(machineOf(available, project.machineId));
  const runtime = rules.runtimeOfProject(project, offered);
  if (!runtime || (runtimeAdapter && runtimeAdapter !== runtime)) return placed;
  const begun = withRuntime(placed, runtime, available, rules);
  return { ...begun, modelId: project.modelId ?? begun.modelId };
}

export const storedAgentValues = (
  agent: AgentWorkspaceDraft,
  { projects }: AvailablePlaces,
  rules: FormRules,
): AgentFormValues => ({
  displayName: agent.displayName,
  description: agent.description,
  systemPrompt: agent.systemPrompt,
  machineId: agent.machineId,
  runtimeAdapter: rules.runtimeOfAgent(agent, projects),
  workDir: agent.workDir,
  modelId: agent.modelId,
  sessionMode: agent.sessionMode,
  managerConfig: agent.managerConfig,
  permissionPolicy: resolveManagedAgentPermissionPolicy(agent.permissionPolicy),
});
