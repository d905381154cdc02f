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
import { machineOf } from './formSurroundings';

/** Undefined when the chosen runtime can't enforce the agent's rights. */
function ableRuntime({ values, around }: AgentFormState): MachineAgentInfo | undefined {
  const runtime = chosenRuntime(values, around);
  const mode = managedAgentExecutionMode(values.permissionPolicy);
  return runtime && agentInfoSupportsExecutionMode(runtime, mode) ? runtime : undefined;
}

/** Tells which is gone, the machine or the program on it; null while both are there. */
export function missingForAgent({ values, around }: AgentFormState) {
  const machine = machineOf(around, values.machineId);
  if (!machine) return 'machine_not_found';
  const isInstalled = machine.agentList.some((type) => type === values.runtimeAdapter);
  return isInstalled ? null : 'agents_validation_runtime_unavailable';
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
  /** What is missing, or the mode in which the chosen runtime can't run. */
  tellUnsupported(
    reason: NonNullable<ReturnType<typeof missingForAgent>> | ManagedAgentExecutionMode,
  ): void;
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
  if (!runtime && concernsMachine(form)) {
    const mode = managedAgentExecutionMode(draft.permissionPolicy);
    questions.tellUnsupported(missingForAgent(form) ?? mode);
    return null;
  }
  if (!(await questions.askConsent())) return null;
  return runtime ? withConfirmation(draft, runtime) : draft;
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
