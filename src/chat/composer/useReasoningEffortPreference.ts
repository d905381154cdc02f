import { useMemo, useSyncExternalStore } from 'react';
import type { MachineAgentModel } from '@/model/machine/machine';
import {
  getReasoningEffortPreference,
  subscribeReasoningEfforts,
} from '@/storage/documents/reasoningEfforts';
import { type ReasoningEffortChoice, reasoningEffortChoice } from './reasoningEffortChoice';

export function useReasoningEffortPreference(session: {
  agentType: string;
  currentModel: MachineAgentModel | null | undefined;
}): ReasoningEffortChoice | undefined {
  const { agentType, currentModel } = session;
  const preferred = useSyncExternalStore(subscribeReasoningEfforts, () =>
    currentModel ? getReasoningEffortPreference(agentType, currentModel.id) : null,
  );
  return useMemo(
    () => reasoningEffortChoice(agentType, currentModel, preferred),
    [agentType, currentModel, preferred],
  );
}
