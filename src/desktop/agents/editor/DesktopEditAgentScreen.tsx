import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAccountId } from '@/agents/agentPorts';
import { useDesktopAgentDetailModel } from '@/desktop/agents/detail/useDesktopAgentDetailModel';
import { textOrEmpty } from '@/model/read/fields';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopPage } from '@/ui/desktop/DesktopPage';
import { DesktopStateCard } from '@/ui/desktop/DesktopStateCard';
import { useGoBack } from '@/ui/frame/useGoBack';
import { useRouteParams } from '@/ui/frame/useRouteParams';
import { LoadState } from '@/ui/status/LoadState';
import { DesktopAgentEditorPage } from './DesktopAgentEditorPage';

export function DesktopEditAgentScreen() {
  const { agentId, returnAfterSave } = useRouteParams();
  const accountId = useAccountId();
  const id = textOrEmpty(agentId);
  if (!accountId || !id) return null;
  return (
    <StoredAgent
      key={`${accountId} ${id}`}
      agentId={id}
      leavesAfterSave={returnAfterSave === '1'}
    />
  );
}

function StoredAgent({ agentId, leavesAfterSave }: { agentId: string; leavesAfterSave: boolean }) {
  const { t } = useTranslation();
  const goBack = useGoBack('/(main)/agents');
  const { agent, failed, refresh } = useDesktopAgentDetailModel(agentId, goBack);
  // If the agent is deleted elsewhere, the editor stays open: it may contain unsaved changes, or be
  // deleting the agent itself.
  const [opened, open] = useState(agent);
  if (agent?.isEditable && agent !== opened) open(agent);

  if (opened) {
    return (
      <DesktopAgentEditorPage
        agent={opened}
        avatar={(agent ?? opened).avatar}
        isGone={!agent}
        leavesAfterSave={leavesAfterSave}
        onSaved={refresh}
      />
    );
  }
  return (
    <DesktopPage
      narrow
      title={t('agents_edit')}
      onBack={goBack}
      testID="desktop-agent-editor-state"
    >
      {failed || agent ? (
        <DesktopStateCard
          role="alert"
          icon="alert-circle-outline"
          title={t('spaces_agents_load_failed')}
        >
          <DesktopMachineAction compact label={t('retry')} onPress={refresh} />
        </DesktopStateCard>
      ) : (
        <LoadState state="loading" text={t('loading')} />
      )}
    </DesktopPage>
  );
}
