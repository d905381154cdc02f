import { accountAgentPorts, useAccountId } from '@/agents/agentPorts';
import { i18n } from '@/i18n/setup';
import { alert } from '@/platform/dialogs';
import { useModel } from '@/ui/useModel';
import { type AgentList, type AgentListState, createAgentList } from './agentList';

/** The signed-in account's agents. Call `focus` to load them. */
export function useAgentList(): [AgentListState, AgentList] {
  const accountId = useAccountId();
  return useModel(
    () => createAgentList(accountAgentPorts(accountId), (failure) => alert(i18n.t(failure))),
    [accountId],
  );
}
