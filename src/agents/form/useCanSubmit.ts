import { useAwaitsMachines } from '@/machines/presence/useAwaitsMachines';
import { useModelState } from '@/ui/useModel';
import { isDraftComplete } from './agentDraft';
import type { AgentForm } from './agentForm';
import { concernsMachine } from './submittedDraft';

/** Before the machines are known, a draft that has to be checked against its own would be refused. */
export function useCanSubmit(form: AgentForm): boolean {
  const awaitsMachines = useAwaitsMachines();
  const isComplete = useModelState(form, ({ values }) => isDraftComplete(values));
  const needsMachine = useModelState(form, concernsMachine);
  return isComplete && !(awaitsMachines && needsMachine);
}
