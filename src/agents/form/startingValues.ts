import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import {
  DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY,
  resolveManagedAgentPermissionPolicy,
} from '@/model/agent/permissionPolicy';
import type { AgentFormValues } from './agentDraft';
import { type AvailablePlaces, machineOf } from './availablePlaces';
import { withRuntime } from './formChoices';
import type { FormRules } from './formRules';

/** The starting values of a new agent: the last used project, and full access. */
export function newAgentValues(available: AvailablePlaces, rules: FormRules): AgentFormValues {
  const [project] = available.projects;
  const values: AgentFormValues = {
    displayName: '',
    description: '',
    systemPrompt: '',
    machineId: project?.machineId ?? '',
    runtimeAdapter: null,
    workDir: project?.workDir ?? '',
    modelId: null,
    sessionMode: 'standard',
    managerConfig: null,
    permissionPolicy: resolveManagedAgentPermissionPolicy(
      DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY,
    ),
  };
  const offered = rules.offeredRuntimes(machineOf(available, values.machineId));
  const runtime = project ? rules.runtimeOfProject(project, offered) : null;
  if (!runtime) return values;
  const begun = withRuntime(values, runtime, available, rules);
  return { ...begun, modelId: project?.modelId ?? begun.modelId };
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
