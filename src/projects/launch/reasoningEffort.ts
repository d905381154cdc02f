import { builtinAgent } from '@/model/agent/agentAvailability';
import type { MachineAgentModel } from '@/model/machine/machine';

type Model = MachineAgentModel | null | undefined;

const COSTLY_EFFORTS = ['ultra', 'max', 'xhigh'];

export const supportsReasoningEffort = (agentType: string, model: Model): boolean =>
  !!builtinAgent(agentType)?.hasEfforts && !!model?.supportedReasoningEfforts?.length;

/** The reasoning effort to send with a message, or undefined if the model has no such choice. */
export function resolveReasoningEffort(
  agentType: string,
  model: Model,
  preferredEffort?: string | null,
): string | undefined {
  if (!supportsReasoningEffort(agentType, model)) return undefined;
  const offered = model?.supportedReasoningEfforts?.map(({ id }) => id) ?? [];
  const modelDefault = model?.defaultReasoningEffort?.trim() ?? '';
  // With Codex, a costly default is used only if no moderate effort is offered.
  const moderate =
    agentType === 'codex'
      ? [COSTLY_EFFORTS.includes(modelDefault) ? '' : modelDefault, 'medium', 'low']
      : [];
  const wanted = [preferredEffort?.trim(), ...moderate, modelDefault];
  return wanted.find((effort) => effort && offered.includes(effort)) ?? offered[0];
}
