import { readTypedPath } from '@/machines/directory/directoryPaths';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { resolveManagedAgentPermissionPolicy } from '@/model/agent/permissionPolicy';

type Draft = AgentWorkspaceDraft;

/** The values of the form's fields. */
export type AgentFormValues = Omit<Draft, 'permissionConfirmation'>;

/** The configuration of an agent. Its fields have a fixed order, because drafts are compared as JSON. */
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

/** The draft for the form's values. The workers of a manager get the manager's runtime and model. */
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

/** A text that is the same for two drafts with the same configuration. */
export const agentWorkspaceDraftSignature = (draft: Draft): string =>
  JSON.stringify(toAgentWorkspaceDraft(draft));

const withoutProfile = (draft: Draft) =>
  agentWorkspaceDraftSignature({ ...draft, displayName: '', description: '' });

/** Whether the machine has to test the change. A new name or description needs no test. */
export const agentWorkspaceRequiresValidation = (saved: Draft, edited: Draft): boolean =>
  withoutProfile(saved) !== withoutProfile(edited);

export const agentWorkspaceRequiresConversationRestart = (saved: Draft, edited: Draft): boolean =>
  saved.machineId !== edited.machineId ||
  saved.runtimeAdapter !== edited.runtimeAdapter ||
  saved.workDir.trim() !== edited.workDir.trim();
