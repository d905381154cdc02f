import { useNavigation } from 'expo-router';
import { useAccountId } from '@/agents/agentPorts';
import { subscribeAgentRevisions } from '@/desktop/agents/subscribeAgentRevisions';
import { desktopAccountActions } from '@/desktop/bridge/desktopAccountActions';
import { desktopAgentPort } from '@/desktop/bridge/desktopAgentPort';
import { i18n } from '@/i18n/setup';
import { failureKey } from '@/model/failure/unconfirmedChange';
import { alert } from '@/platform/dialogs';
import { useAuthStore } from '@/service/sign-in/authStore';
import { useLatest } from '@/ui/useLatest';
import { useModel } from '@/ui/useModel';
import { createDesktopAgentDetail } from './desktopAgentDetail';

/** The model of one agent, for its page and its editor. `onUnavailable` should leave the page. */
export function useDesktopAgentDetailModel(agentId: string, onUnavailable: () => void) {
  const accountId = useAccountId();
  const navigation = useNavigation();
  // Leaves only while this page is in front. Otherwise another page would close.
  const latest = useLatest(() => navigation.isFocused() && onUnavailable());
  const [state, { refresh, repair }] = useModel(
    () =>
      createDesktopAgentDetail(agentId, {
        ...desktopAgentPort,
        isSignedIn: () => useAuthStore.getState().user?.id === accountId,
        reconcile: async () => desktopAccountActions.reconcile(),
        subscribeRevisions: subscribeAgentRevisions,
        onUnavailable: () => latest()(),
        onRepairFailed: (error) =>
          alert(i18n.t('error'), i18n.t(failureKey(error, 'spaces_manage_action_failed'))),
      }),
    [accountId, agentId, latest],
  );
  return { ...state, refresh, repair };
}
