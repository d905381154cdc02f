import {
  needsPermissionConfirmation,
  permissionConfirmation,
} from '@/agents/policy/permissionConfirmation';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { agentInfoSupportsExecutionMode } from '@/model/agent/agentAvailability';
import {
  type ManagedAgentExecutionMode,
  managedAgentExecutionMode,
} from '@/model/agent/permissionPolicy';
import type { MachineAgentInfo } from '@/model/machine/machine';
import { agentWorkspaceRequiresValidation, draftOfValues, isDraftComplete } from './agentDraft';
import type { AgentFormState } from './agentForm';
import { chosenRuntime } from './formChoices';

/** Undefined when the chosen runtime can't enforce the agent's rights. */
function ableRuntime({ values, around }: AgentFormState): MachineAgentInfo | undefined {
  const runtime = chosenRuntime(values, around);
  const mode = managedAgentExecutionMode(values.permissionPolicy);
  return runtime && agentInfoSupportsExecutionMode(runtime, mode) ? runtime : undefined;
}

function withConfirmation(
  draft: AgentWorkspaceDraft,
  runtime: MachineAgentInfo,
): AgentWorkspaceDraft {
  const confirmation = permissionConfirmation(draft.permissionPolicy, runtime);
  return confirmation ? { ...draft, permissionConfirmation: confirmation } : draft;
}

export interface SubmitQuestions {
  askConsent(): Promise<boolean>;
  /** The chosen runtime can't run in this mode. */
  tellUnsupported(mode: ManagedAgentExecutionMode): void;
}

/**
 * What the phone submits; null when something stands in the way. It asks for consent, and leaves it
 * to the machine's test to find out whether the runtime can manage others and which program it is.
 */
export async function prepareSubmit(
  form: AgentFormState,
  questions: SubmitQuestions,
): Promise<AgentWorkspaceDraft | null> {
  const draft = draftOfValues(form.values);
  if (!isDraftComplete(draft)) return null;
  const runtime = ableRuntime(form);
  if (!runtime) {
    questions.tellUnsupported(managedAgentExecutionMode(draft.permissionPolicy));
    return null;
  }
  return (await questions.askConsent()) ? withConfirmation(draft, runtime) : null;
}

/** A stored agent's new name or description is nothing that its machine has to know of. */
export const concernsMachine = ({ stored, values }: Pick<AgentFormState, 'stored' | 'values'>) =>
  !stored || agentWorkspaceRequiresValidation(draftOfValues(stored), draftOfValues(values));

/**
 * What the desktop submits; null when the machine can't run the agent so. Full access and a partial
 * protection need a known program.
 */
export function prepareDesktopAgentDraft(form: AgentFormState): AgentWorkspaceDraft | null {
  const draft = draftOfValues(form.values);
  if (!isDraftComplete(draft)) return null;
  if (!concernsMachine(form)) return draft;
  const runtime = ableRuntime(form);
  if (!runtime) return null;
  if (draft.sessionMode === 'manager' && runtime.supportsManagerMode !== true) return null;
  const confirmed = withConfirmation(draft, runtime);
  const isBound = confirmed.permissionConfirmation !== undefined;
  return isBound || !needsPermissionConfirmation(draft.permissionPolicy, runtime)
    ? confirmed
    : null;
}
