import { supportedRuntime } from '@/agents/agentRuntimes';
import type { Agent } from '@/model/agent/agent';
import {
  DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY,
  resolveManagedAgentPermissionPolicy,
} from '@/model/agent/permissionPolicy';
import type { AgentFormValues } from './agentDraft';
import type { AgentWorkspaceProject } from './formSurroundings';

/** Those of the agent; a new one starts in the project used last, with full access. */
export function startingValues(
  agent: Agent | null,
  projects: readonly AgentWorkspaceProject[],
): AgentFormValues {
  const preset =
    projects.find(
      ({ machineId, workDir }) => machineId === agent?.machineId && workDir === agent.workDir,
    ) ?? projects[0];
  const presetRuntime = supportedRuntime(preset?.agentType);
  // A model means nothing to another runtime.
  const presetModel = presetRuntime && (preset?.modelId ?? null);
  return {
    displayName: agent?.displayName ?? '',
    description: agent?.description ?? '',
    systemPrompt: agent?.systemPrompt ?? '',
    machineId: agent?.machineId ?? preset?.machineId ?? '',
    runtimeAdapter: supportedRuntime(agent?.runtimeAdapter) ?? presetRuntime,
    workDir: agent?.workDir ?? preset?.workDir ?? '',
    modelId: agent ? agent.modelId : presetModel,
    sessionMode: agent?.sessionMode ?? 'standard',
    permissionPolicy: resolveManagedAgentPermissionPolicy(
      agent ? agent.permissionPolicy : DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY,
    ),
  };
}
