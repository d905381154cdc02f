import { useAwaitsMachines } from '@/machines/presence/useAwaitsMachines';
import { useModelState } from '@/ui/useModel';
import { isDraftComplete } from './agentDraft';
import type { AgentForm } from './agentForm';
import { concernsMachine } from './submittedDraft';

/**
 * Whether the form can be submitted. If the machine has to test the changes, the machines must be loaded.
 */
export function useCanSubmit(form: AgentForm): boolean {
  const awaitsMachines = useAwaitsMachines();
  const isComplete = useModelState(form, ({ values }) => isDraftComplete(values));
  const needsMachine = useModelState(form, concernsMachine);
  return isComplete && !(awaitsMachines && needsMachine);
}
