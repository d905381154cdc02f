import type { MachineAgentModel, ReasoningEffortOption } from '@/model/machine/machine';
import { resolveReasoningEffort } from '@/projects/launch/reasoningEffort';
import { saveReasoningEffortPreference } from '@/storage/documents/reasoningEfforts';

/** The names of the efforts are the same in every language. */
const LABELS = new Map([
  ['low', 'Low'],
  ['medium', 'Medium'],
  ['high', 'High'],
  ['xhigh', 'Extra high'],
  ['ultra', 'Ultra'],
  ['max', 'Max'],
]);

export function getReasoningEffortDisplayLabel(
  effort: string,
  efforts: readonly ReasoningEffortOption[],
): string {
  const listed = efforts.find(({ id }) => id === effort);
  return LABELS.get(effort.trim().toLowerCase()) ?? (listed?.name || effort);
}

export interface ReasoningEffortChoice {
  /** The effort that is sent with the next message. */
  effort: string;
  label: string;
  /** The efforts that the model knows; there may be none. */
  efforts: readonly ReasoningEffortOption[];
  /** Remembers the effort for this model. */
  choose(effort: string): void;
  /** Changes to the model's next effort. After the last comes the first. */
  cycle(): void;
}

/** Undefined if the agent or its model has no efforts. */
export function reasoningEffortChoice(
  agentType: string,
  model: MachineAgentModel | null | undefined,
  preferred: string | null,
): ReasoningEffortChoice | undefined {
  const effort = resolveReasoningEffort(agentType, model, preferred);
  if (!model || !effort) return undefined;
  const efforts = model.supportedReasoningEfforts ?? [];
  const next = efforts[(efforts.findIndex(({ id }) => id === effort) + 1) % efforts.length];
  const choose = (id: string) => saveReasoningEffortPreference(agentType, model.id, id);
  return {
    effort,
    efforts,
    choose,
    label: getReasoningEffortDisplayLabel(effort, efforts),
    cycle: () => choose(next?.id ?? effort),
  };
}
