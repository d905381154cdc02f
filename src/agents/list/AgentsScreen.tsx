import { router, useFocusEffect } from 'expo-router';
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { ScrollView } from 'react-native';
import { machineHref } from '@/machines/machineRoutes';
import { useAwaitsMachines } from '@/machines/presence/useAwaitsMachines';
import { useListAnswer } from '@/model/account/listAnswers';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useSheetsStore } from '@/model/stores/sheetsStore';
import { useRelayConnectivitySnapshot } from '@/sync/relay/status/useRelayConnectivitySnapshot';
import { ConnectivityHeader } from '@/ui/frame/ConnectivityHeader';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { Screen } from '@/ui/frame/Screen';
import { Button } from '@/ui/input/Button';
import { LoadState } from '@/ui/status/LoadState';
import { UnknownList } from '@/ui/status/UnknownList';
import { AgentListRow } from './AgentListRow';
import {
  type AgentCreation,
  resolveAgentCreation,
  resolveAgentListUiState,
} from './agentListRules';
import { useAgentList } from './useAgentList';

const CREATION_TEXTS = {
  'no-machines': { action: 'add_machine', empty: 'agents_empty_no_machine' },
  'only-shared': { action: 'add_machine', empty: 'agents_empty_only_shared' },
  available: { action: 'agents_create', empty: 'agents_empty' },
  unavailable: { action: 'agents_view_machine', empty: 'agents_empty_unavailable' },
} as const;

function beginCreation({ state, machineId }: AgentCreation): void {
  if (state === 'available') router.navigate('/(main)/agents/new');
  else if (state !== 'unavailable') useSheetsStore.getState().openAddMachine();
  else router.navigate(machineId ? machineHref(machineId) : '/(main)/machines');
}

/** The agents tab. */
export function AgentsScreen() {
  const { t } = useTranslation();
  const [{ agents, ...flags }, list] = useAgentList();
  useFocusEffect(list.focus);
  const relayPhase = useRelayConnectivitySnapshot()?.phase ?? null;
  const machines = useMachinesStore((state) => state.machines);
  // The button in the empty list depends on the machines, so it appears only when they are loaded.
  const awaitsMachines = useAwaitsMachines();
  const machinesAnswer = useListAnswer('machines');
  const creation = useMemo(() => resolveAgentCreation(machines), [machines]);
  const texts = CREATION_TEXTS[creation.state];
  const create = { label: t(texts.action), onPress: () => beginCreation(creation) };
  const uiState = resolveAgentListUiState({ ...flags, count: agents.length });

  return (
    <Screen
      header={
        <ConnectivityHeader
          title={t('agents_title')}
          trailing={
            <HeaderIconButton
              icon="add"
              {...create}
              disabled={awaitsMachines}
              testID="agent-create"
            />
          }
        />
      }
      avoidsKeyboard={false}
      testID="agents-screen"
    >
      {agents.length > 0 ? (
        <ScrollView>
          {agents.map((agent) => (
            <AgentListRow key={agent.id} agent={agent} list={list} relayPhase={relayPhase} />
          ))}
        </ScrollView>
      ) : uiState === 'initial-loading' ? (
        <LoadState state="loading" testID="agents-initial-loading" />
      ) : uiState === 'recoverable-error' ? (
        <LoadState
          state="failed"
          text={t('spaces_agents_load_failed')}
          onRetry={list.load}
          retryTestID="agents-retry"
        />
      ) : awaitsMachines && machinesAnswer !== 'answered' ? (
        <UnknownList answer={machinesAnswer} failure={t('machines_load_failed_title')} />
      ) : (
        <LoadState state="empty" icon="cube-outline" text={t(texts.empty)}>
          <Button pill {...create} testID="agents-empty-action" />
        </LoadState>
      )}
    </Screen>
  );
}
