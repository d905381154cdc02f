import { router, useFocusEffect, useLocalSearchParams } from 'expo-router';
import { usePreventRemove } from 'expo-router/react-navigation';
import { useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useAccountId } from '@/agents/agentPorts';
import type { Agent } from '@/model/agent/agent';
import { lastingModels } from '@/model/screen/lastingModels';
import { WorkModeList } from '@/rooms/agents/mode/WorkModeList';
import { accountRoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { RETURN_TO_ADDING } from '@/rooms/agents/roomAgentRoutes';
import { tellAgentLimit } from '@/rooms/agents/tellAgentLimit';
import { outsiderTitle } from '@/rooms/roomPermissions';
import { ConnectivityHeader } from '@/ui/frame/ConnectivityHeader';
import { HeaderIconButton } from '@/ui/frame/HeaderIconButton';
import { Screen } from '@/ui/frame/Screen';
import { useGoBack } from '@/ui/frame/useGoBack';
import { Icon } from '@/ui/Icon';
import { Button } from '@/ui/input/Button';
import { Card } from '@/ui/list/Card';
import { FloatingSheet } from '@/ui/modal/FloatingSheet';
import { LoadState } from '@/ui/status/LoadState';
import { useLiveText } from '@/ui/status/useLiveText';
import { MaxFontScale, Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { useBriefLock } from '@/ui/useBriefLock';
import { useModel, useModelState } from '@/ui/useModel';
import { AgentChoice } from './AgentChoice';
import { describeAddingFailures, tellAddingFailures } from './addingFailures';
import {
  type AgentAdding,
  type AgentAddingState,
  createAgentAdding,
  NO_CONNECTION,
} from './agentAdding';

type Params = { roomId: string; createdAgentId: string };

const openAdding = lastingModels<AgentAdding, undefined>();

export function AddRoomAgentScreen() {
  const { roomId = '', createdAgentId = '' } = useLocalSearchParams<Params>();
  const { t } = useTranslation();
  const accountId = useAccountId();
  const goBack = useGoBack({ pathname: '/(main)/spaces/details', params: { roomId } });
  const [state, adding] = useModel(
    (inputs) =>
      openAdding(
        JSON.stringify([accountId, roomId]),
        () =>
          createAgentAdding(accountRoomAgentPorts(accountId), roomId, {
            onLimitReached: tellAgentLimit,
            onDescriptionMissing: (agentId) =>
              router.navigate({
                pathname: '/(main)/agents/[agentId]/settings',
                params: { agentId },
              }),
            tellFailures: tellAddingFailures,
          }),
        inputs,
      ),
    [accountId, roomId],
  );
  const { isDone } = state;
  const isSubmitting = !!state.addingId;
  const isLocked = useBriefLock(isSubmitting);
  usePreventRemove(isLocked, () => {});
  useFocusEffect(adding.focus);
  useFocusEffect(
    useCallback(() => {
      if (isDone) goBack();
      else void adding.show(createdAgentId);
    }, [adding, createdAgentId, isDone, goBack]),
  );

  const createAgent = (
    <HeaderIconButton
      icon="add"
      label={t('agents_create')}
      disabled={isSubmitting}
      onPress={() =>
        router.navigate({
          pathname: '/(main)/agents/new',
          params: { returnTo: RETURN_TO_ADDING, roomId },
        })
      }
      testID="agent-add-create"
    />
  );
  return (
    <Screen
      grouped
      header={
        <ConnectivityHeader
          title={t('spaces_add_agent')}
          onBack={() => isLocked || goBack()}
          trailing={createAgent}
        />
      }
      footer={
        <MaxFontScale value={1.5}>
          <Footer state={state} adding={adding} />
        </MaxFontScale>
      }
      contentStyle={styles.content}
      testID="agent-add-screen"
    >
      <Choices state={state} adding={adding} />
    </Screen>
  );
}

interface PartProps {
  state: AgentAddingState;
  adding: AgentAdding;
}

function Choices({ state, adding }: PartProps) {
  const { t } = useTranslation();
  // The agent stays set while the sheet fades out, so that the sheet keeps its content.
  const [picker, setPicker] = useState<{ agent: Agent; isOpen: boolean }>();
  const closePicker = () => setPicker(picker && { ...picker, isOpen: false });
  const { addingId } = state;
  const selecting = useModelState(adding.selection);
  const { agents, status, room } = selecting;
  const { inRoom, capacity, modeOf, mayAdd } = adding.derive(state, selecting);

  if (status === 'loading') return <LoadState state="loading" />;
  if (status === 'failed') {
    return (
      <LoadState state="failed" text={t('spaces_agents_load_failed')} onRetry={adding.reload} />
    );
  }
  if (room && !mayAdd) return <LoadState state="forbidden" text={t(outsiderTitle(room))} />;
  return (
    <>
      {capacity.blockedReason && (
        <Card role="status" style={styles.limit} testID="agent-add-limit">
          <Icon name="alert-circle-outline" size={20} tone="warning" />
          <Text step="secondary" tone="warning" style={styles.fill}>
            {t('spaces_agent_member_limit_body', { limit: capacity.limits.maxAgentsPerMember })}
          </Text>
        </Card>
      )}
      {agents.map((agent) => (
        <AgentChoice
          key={agent.id}
          agent={agent}
          inRoom={inRoom.has(agent.id)}
          mode={modeOf(agent.id)}
          busy={agent.id === addingId}
          disabled={!!addingId}
          onToggle={() => adding.toggle(agent)}
          onOpenModes={() => setPicker({ agent, isOpen: true })}
        />
      ))}
      {agents.length === 0 && (
        <LoadState state="empty" icon="sparkles-outline" text={t('agents_room_add_empty')} />
      )}
      {picker && (
        <FloatingSheet
          visible={picker.isOpen}
          title={`${picker.agent.displayName} · ${t('spaces_agent_work_mode')}`}
          onClose={closePicker}
          testID="work-mode-sheet"
        >
          <WorkModeList
            value={modeOf(picker.agent.id)}
            disabled={!!addingId}
            onChoose={(mode) => {
              adding.chooseMode(picker.agent.id, mode);
              closePicker();
            }}
          />
        </FloatingSheet>
      )}
    </>
  );
}

/** The submit button, with a note and the agents that could not be added. */
function Footer({ state, adding }: PartProps) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const selecting = useModelState(adding.selection);
  const { pending, canSubmit, failures } = adding.derive(state, selecting);
  const count = pending.length;
  const isConnected = !failures.includes(NO_CONNECTION);
  const failure = describeAddingFailures(t, failures, selecting.agents);
  useLiveText(failure);
  return (
    <View style={[styles.footer, { borderTopColor: colors.groupedSeparator }]}>
      {failures.length > 0 && (
        <View accessibilityLiveRegion="polite">
          <LoadState
            compact
            state={isConnected ? 'failed' : 'offline'}
            text={failure}
            testID="agent-add-error"
          >
            <Button
              pill
              tone="secondary"
              label={t(isConnected ? 'retry' : 'reconnect_action')}
              onPress={isConnected ? adding.submit : adding.reconnect}
            />
          </LoadState>
        </View>
      )}
      <Text step="metadata" tone="secondary">
        {t('agents_room_risk_note')}
      </Text>
      <Button
        label={count ? t('agents_room_add_selected', { count }) : t('agents_room_select_prompt')}
        busy={!!state.addingId}
        disabled={!canSubmit}
        onPress={adding.submit}
        testID="agent-add-submit"
      />
    </View>
  );
}

const styles = StyleSheet.create({
  content: { gap: 10 },
  limit: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: 12 },
  fill: { flex: 1 },
  footer: {
    width: '100%',
    maxWidth: 640,
    alignSelf: 'center',
    gap: 12,
    padding: 16,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
});
