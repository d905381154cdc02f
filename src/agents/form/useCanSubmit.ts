import { useAwaitsMachines } from '@/machines/presence/useAwaitsMachines';
import { useModelState } from '@/ui/useModel';
import { isDraftComplete } from './agentDraft';
import type { AgentForm, AgentFormState } from './agentForm';

/**
 * Before the machines are known, a draft that has to be checked against its own would be refused. On the
 * phone each draft is; the desktop tells by `concernsMachine`.
 */
export function useCanSubmit(
  form: AgentForm,
  concernsMachine: (state: AgentFormState) => boolean = () => true,
): boolean {
  const awaitsMachines = useAwaitsMachines();
  const isComplete = useModelState(form, ({ values }) => isDraftComplete(values));
  const needsMachine = useModelState(form, concernsMachine);
  return isComplete && !(awaitsMachines && needsMachine);
}
