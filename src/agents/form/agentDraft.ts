import { readTypedPath } from '@/machines/directory/directoryPaths';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { resolveManagedAgentPermissionPolicy } from '@/model/agent/permissionPolicy';

type Draft = AgentWorkspaceDraft;

/** What a person types and chooses. */
export type AgentFormValues = Omit<Draft, 'permissionConfirmation'>;

/** The configuration of an agent and nothing else, its members always in this order. */
export const toAgentWorkspaceDraft = (agent: Draft): Draft => ({
  displayName: agent.displayName.trim(),
  description: agent.description.trim(),
  systemPrompt: agent.systemPrompt.trim(),
  machineId: agent.machineId,
  runtimeAdapter: agent.runtimeAdapter,
  workDir: agent.workDir.trim(),
  modelId: agent.modelId,
  sessionMode: agent.sessionMode,
  managerConfig: agent.managerConfig,
  permissionPolicy: resolveManagedAgentPermissionPolicy(agent.permissionPolicy),
});

/** A manager's workers start with its own runtime and model. */
export function draftOfValues(values: AgentFormValues): Draft {
  const { sessionMode, runtimeAdapter, modelId } = values;
  const managerConfig =
    sessionMode === 'manager' && runtimeAdapter
      ? {
          ...values.managerConfig,
          defaultWorkerAgentType: runtimeAdapter,
          defaultWorkerModelId: modelId,
        }
      : null;
  return toAgentWorkspaceDraft({
    ...values,
    managerConfig,
    workDir: readTypedPath(values.workDir),
  });
}

export const isDraftComplete = (draft: AgentFormValues): boolean =>
  [
    draft.displayName,
    draft.description,
    draft.machineId,
    draft.runtimeAdapter,
    draft.workDir,
  ].every((text) => text?.trim());

/** Equal for two drafts that would save the same. */
export const agentWorkspaceDraftSignature = (draft: Draft): string =>
  JSON.stringify(toAgentWorkspaceDraft(draft));

const withoutProfile = (draft: Draft) =>
  agentWorkspaceDraftSignature({ ...draft, displayName: '', description: '' });

/** Name and description are nothing that a machine could refuse. */
export const agentWorkspaceRequiresValidation = (saved: Draft, edited: Draft): boolean =>
  withoutProfile(saved) !== withoutProfile(edited);

export const agentWorkspaceRequiresConversationRestart = (saved: Draft, edited: Draft): boolean =>
  saved.machineId !== edited.machineId ||
  saved.runtimeAdapter !== edited.runtimeAdapter ||
  saved.workDir.trim() !== edited.workDir.trim();
