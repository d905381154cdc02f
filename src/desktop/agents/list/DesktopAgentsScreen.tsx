import { useTranslation } from 'react-i18next';
import { agentHref } from '@/agents/agentRoutes';
import type { AgentListUiState } from '@/agents/list/agentListRules';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { useRelayConnectivitySnapshot } from '@/sync/relay/status/useRelayConnectivitySnapshot';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopPage } from '@/ui/desktop/DesktopPage';
import { DesktopStateCard } from '@/ui/desktop/DesktopStateCard';
import { Section } from '@/ui/list/Section';
import { ErrorLine } from '@/ui/status/ErrorLine';
import { LoadState } from '@/ui/status/LoadState';
import { DesktopAgentRow } from './DesktopAgentRow';
import { useDesktopAgentList } from './useDesktopAgentList';

export function DesktopAgentsScreen() {
  const { t } = useTranslation();
  const router = useDesktopNavigationRouter();
  const relayPhase = useRelayConnectivitySnapshot()?.phase ?? null;
  const { agents, state, error, list } = useDesktopAgentList();
  return (
    <DesktopPage
      title={t('agents_title')}
      actions={
        <DesktopMachineAction
          compact
          primary
          icon="add"
          label={t('agents_create')}
          onPress={() => router.navigate('/(main)/agents/new')}
          testID="desktop-agents-create"
        />
      }
      testID="desktop-agents"
    >
      <ErrorLine text={error && t(error)} />
      <StateCard state={state} compact={agents.length > 0} onRetry={list.retry} />
      {agents.length > 0 && (
        <Section>
          {agents.map((agent) => (
            <DesktopAgentRow
              key={agent.id}
              agent={agent}
              relayPhase={relayPhase}
              onOpen={() => router.navigate(agentHref(agent.id))}
              onPin={() => void list.togglePin(agent)}
              onDelete={() => void list.remove(agent)}
            />
          ))}
        </Section>
      )}
    </DesktopPage>
  );
}

const CARDS = {
  offline: { icon: 'cloud-offline-outline', title: 'machines_offline_title' },
  'recoverable-error': { icon: 'alert-circle-outline', title: 'spaces_agents_load_failed' },
  empty: { icon: 'sparkles-outline', title: 'agents_empty' },
} as const;

interface StateProps {
  state: AgentListUiState;
  /** Whether the state is shown above agents that are known already. */
  compact: boolean;
  onRetry(): void;
}

function StateCard({ state, compact, onRetry }: StateProps) {
  const { t } = useTranslation();
  if (state === 'ready') return null;
  if (state === 'initial-loading') return <LoadState state="loading" text={t('loading')} />;
  const { icon, title } = CARDS[state];
  return (
    <DesktopStateCard
      compact={compact}
      role={state === 'empty' ? undefined : 'alert'}
      icon={icon}
      title={t(title)}
      testID={`desktop-agents-${state}`}
    >
      {state !== 'empty' && <DesktopMachineAction compact label={t('retry')} onPress={onRetry} />}
    </DesktopStateCard>
  );
}
