import { useAccountId } from '@/agents/agentPorts';
import { resolveAgentListUiState } from '@/agents/list/agentListRules';
import { endingAgentSchedules } from '@/chat/ending/endingSchedules';
import { subscribeAgentRevisions } from '@/desktop/agents/subscribeAgentRevisions';
import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { desktopAgentPort } from '@/desktop/bridge/desktopAgentPort';
import { whileSameAccount } from '@/service/sign-in/whileSameAccount';
import { useNetworkStatus } from '@/sync/relay/status/useNetworkStatus';
import { useModel } from '@/ui/useModel';
import { createDesktopAgentList } from './desktopAgentList';

export function useDesktopAgentList() {
  const accountId = useAccountId();
  const offline = useNetworkStatus() === 'offline';
  const [{ agents, loading, failed, error }, list] = useModel(
    () =>
      createDesktopAgentList({
        ...desktopAgentPort,
        deleteAgent: endingAgentSchedules(desktopAgentPort),
        accountId,
        isSignedIn: whileSameAccount(),
        reconcile: async () => desktopAccountActions.reconcile(),
        subscribeRevisions: subscribeAgentRevisions,
      }),
    [accountId],
  );
  const state = resolveAgentListUiState({
    count: agents.length,
    initialLoadPending: loading,
    refreshFailed: failed,
    offline,
  });
  return { agents, state, error, list };
}
