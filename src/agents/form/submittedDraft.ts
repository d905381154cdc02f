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
import { machineOf } from './availablePlaces';
import { chosenRuntime } from './formChoices';

/** The selected runtime. Undefined if it can't enforce the agent's permissions. */
function ableRuntime({ values, available }: AgentFormState): MachineAgentInfo | undefined {
  const runtime = chosenRuntime(values, available);
  const mode = managedAgentExecutionMode(values.permissionPolicy);
  return runtime && agentInfoSupportsExecutionMode(runtime, mode) ? runtime : undefined;
}

/** What the agent lacks: its machine, or its program on the machine. Null if both are there. */
export function missingForAgent({ values, available }: AgentFormState) {
  const machine = machineOf(available, values.machineId);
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
  /**
   * `reason`: the code for a missing machine or program. If both are there, the execution mode that the
   * program doesn't support.
   */
  tellUnsupported(
    reason: NonNullable<ReturnType<typeof missingForAgent>> | ManagedAgentExecutionMode,
  ): void;
}

/**
 * The draft that the phone submits; null if it can't be submitted or the person gives no consent. Unlike
 * the desktop, the phone checks neither the manager mode nor the program's fingerprint. Its machine does so
 * when it tests the draft.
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

/**
 * Whether the machine has to test the form's changes. It does not for a stored agent's new name or
 * description.
 */
export const concernsMachine = ({ stored, values }: Pick<AgentFormState, 'stored' | 'values'>) =>
  !stored || agentWorkspaceRequiresValidation(draftOfValues(stored), draftOfValues(values));

/**
 * The draft that the desktop submits; null if the machine can't run the agent like this. For full access
 * and for partly enforced restrictions, the machine must have reported the program's fingerprint.
 */
export function prepareDesktopAgentDraft(form: AgentFormState): AgentWorkspaceDraft | null {
  const draft = draftOfValues(form.values);
  if (!isDraftComplete(draft)) return null;
  if (!concernsMachine(form)) return draft;
  const runtime = ableRuntime(form);
  if (!runtime) return null;
  if (draft.sessionMode === 'manager' && runtime.supportsManagerMode !== true) return null;
  const confirmed = withConfirmation(draft, runtime);
  const hasConfirmation = confirmed.permissionConfirmation !== undefined;
  return hasConfirmation || !needsPermissionConfirmation(draft.permissionPolicy, runtime)
    ? confirmed
    : null;
}
