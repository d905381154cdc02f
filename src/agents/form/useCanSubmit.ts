import { useAwaitsMachines } from '@/machines/presence/useAwaitsMachines';
import { useModelState } from '@/ui/useModel';
import { isDraftComplete } from './agentDraft';
import type { AgentForm } from './agentForm';

/** Before the machines are known, a draft can't be checked and would be refused. */
export function useCanSubmit(form: AgentForm): boolean {
  const awaitsMachines = useAwaitsMachines();
  return useModelState(form, ({ values }) => isDraftComplete(values)) && !awaitsMachines;
}
