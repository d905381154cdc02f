/*
 * Shows one agent's page: its overview, a repair button when one applies, and either its
 * participation in one room or all its conversations. `AgentDetailScreen` reads the route and
 * remounts everything below it when the account, agent or context room changes.
 * `AgentDetailContent` builds its model with `createAgentDetail`, which loads the agent, follows
 * changes and closes the page through `goBack` once the agent is gone. Until there is an agent,
 * the page shows loading or a failure. After that the agent stays on screen even if a later
 * request fails.
 */
import { router, useFocusEffect, useLocalSearchParams } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { accountAgentPorts, useAccountId } from '@/agents/agentPorts';
import { editAgentHref } from '@/agents/agentRoutes';
import {
  AgentParticipationMutationBoundary,
  useParticipationActionGuard,
} from '@/agents/participation/AgentParticipationMutationBoundary';
import { SavedToast } from '@/agents/SavedToast';
import { i18n } from '@/i18n/setup';
import type { Agent } from '@/model/agent/agent';
import { failureKey } from '@/model/failure/unconfirmedChange';
import { isAgentRuntimeOffline } from '@/model/room/roomAgents';
import { alert } from '@/platform/dialogs';
import { sessionHref } from '@/projects/session-row/sessionHref';
import { RoomAgentParticipation } from '@/rooms/agents/participation/RoomAgentParticipation';
import { useListedRooms } from '@/rooms/useListedRooms';
import { AppPageHeader } from '@/ui/frame/AppPageHeader';
import { Screen } from '@/ui/frame/Screen';
import { useGoBack } from '@/ui/frame/useGoBack';
import { Button } from '@/ui/input/Button';
import { LoadState } from '@/ui/status/LoadState';
import { Text } from '@/ui/Text';
import { useTheme } from '@/ui/theme/theme';
import { useModel } from '@/ui/useModel';
import { AgentOverview } from './AgentOverview';
import { AgentParticipationRoomRow } from './AgentParticipationRoomRow';
import { createAgentDetail } from './agentDetail';
import { desktopAgentConversations } from './agentRooms';
import {
  ConversationsOutsideRooms,
  useConversationsOutsideRooms,
} from './ConversationsOutsideRooms';

/**
 * Both come from the route and may be absent. `AgentDetailScreen` then uses an empty string, and
 * an empty `contextRoomId` selects the list of all conversations.
 */
type Params = {
  agentId: string;
  /** The room from which the page was opened. The page then shows only the agent's work in that room. */
  contextRoomId: string;
};

export function AgentDetailScreen() {
  const { agentId = '', contextRoomId = '' } = useLocalSearchParams<Params>();
  // The key joins account, agent and room. If `u1:a1:` becomes `u1:a1:r1`, React discards the
  // boundary with all state below it, so nothing of the earlier account, agent or room carries
  // over.
  return (
    <AgentParticipationMutationBoundary key={`${useAccountId()}:${agentId}:${contextRoomId}`}>
      <AgentDetailContent agentId={agentId} contextRoomId={contextRoomId} />
      <SavedToast agentId={agentId} />
    </AgentParticipationMutationBoundary>
  );
}

function AgentDetailContent({ agentId, contextRoomId }: Params) {
  const { t } = useTranslation();
  const { colors } = useTheme();
  const accountId = useAccountId();
  const goBack = useGoBack('/(main)/agents');
  // Opening the settings is handed to `request` as a callback instead of being run at once, so the
  // guard decides when the page is left.
  const { request } = useParticipationActionGuard();
  // The model captures the account, the agent id and `goBack` when it is created, so all three are
  // dependencies.
  const [{ agent, failed, repairing }, detail] = useModel(
    () =>
      createAgentDetail(accountAgentPorts(accountId), agentId, {
        onUnavailable: goBack,
        // Uses the shared `i18n` and not `t`, because this callback lives as long as the model and
        // `t` is no dependency. A captured `t` could keep an outdated language.
        onRepairFailed: (error) =>
          alert(i18n.t('error'), i18n.t(failureKey(error, 'spaces_manage_action_failed'))),
      }),
    [accountId, agentId, goBack],
  );
  // `focus` returns its own cleanup, which tells the model on blur that it may no longer close the
  // top screen. Pass the method itself: a new arrow function on each render would run the effect,
  // and so its requests, each time.
  useFocusEffect(detail.focus);

  // `failed` is looked at only while there is no agent. `retry` clears it before loading, so the
  // page goes back to the loading state during the new attempt.
  if (!agent) {
    return (
      <Screen header={<AppPageHeader title={t('agents_detail_title')} onBack={goBack} />}>
        {failed ? (
          <LoadState
            state="failed"
            text={t('spaces_agents_load_failed')}
            onRetry={detail.retry}
            testID="agent-detail-failed"
          />
        ) : (
          <LoadState state="loading" />
        )}
      </Screen>
    );
  }
  // The repair button needs both an offline runtime and the repair action `retry`. `repair` itself
  // checks only the action, so the offline check exists only here. In a context room, the panel
  // omits its own overview because `AgentOverview` is already above it. Its updates load the agent
  // again, and removing the agent there closes the page.
  return (
    <Screen
      scrolls
      header={<AppPageHeader title={t('agents_detail_title')} onBack={goBack} />}
      testID="agent-detail-screen"
    >
      <AgentOverview
        agent={agent}
        onEdit={() => request(() => router.navigate(editAgentHref(agentId)))}
      />
      {isAgentRuntimeOffline(agent.availability) && agent.repairAction === 'retry' && (
        <Button
          tone="secondary"
          icon="refresh"
          label={t('spaces_agent_retry_recovery')}
          busy={repairing}
          onPress={detail.repair}
          style={[styles.repair, !!contextRoomId && styles.repairAbovePanel]}
          testID="agent-repair"
        />
      )}
      {contextRoomId ? (
        <View style={[styles.inRoom, { backgroundColor: colors.groupedBackground }]}>
          <RoomAgentParticipation
            roomId={contextRoomId}
            agentIdentityId={agentId}
            showOverview={false}
            onUpdated={detail.refresh}
            onRemoved={goBack}
          />
        </View>
      ) : (
        <ParticipatingRooms agent={agent} />
      )}
    </Screen>
  );
}

/**
 * Lists the agent's sessions in rooms, then the conversations outside rooms that still need
 * attention. The empty state appears only if both lists are empty.
 */
function ParticipatingRooms({ agent }: { agent: Agent }) {
  const { t } = useTranslation();
  const rooms = useListedRooms();
  // Sessions without a room are dropped here, so the rows can rely on `session.room`. Two sessions
  // in one room give two rows and count as 2 in the heading, which is why the session id is the
  // key.
  const sessions = desktopAgentConversations(agent);
  const outsideRooms = useConversationsOutsideRooms(agent);
  return (
    <>
      <Text role="heading" step="compactAction" tone="secondary" style={styles.heading}>
        {`${t('agents_participating_rooms')}（${sessions.length}）`}
      </Text>
      {sessions.map((session) => (
        <AgentParticipationRoomRow
          key={session.id}
          session={session}
          room={rooms.find(({ id }) => id === session.room.roomId)}
          onPress={() =>
            router.navigate({
              pathname: '/(main)/room-workspace',
              params: {
                roomId: session.room.roomId,
                scopedAgentSessionId: session.id,
                scopedAgentIdentityId: agent.id,
              },
            })
          }
        />
      ))}
      <View style={styles.outsideRooms}>
        <ConversationsOutsideRooms
          conversations={outsideRooms}
          onOpen={(sessionId) => router.navigate(sessionHref(sessionId))}
        />
      </View>
      {sessions.length + outsideRooms.length === 0 && (
        <LoadState
          state="empty"
          icon="chatbubbles-outline"
          title={t('agents_no_conversations')}
          text={t('agents_no_conversations_hint')}
        />
      )}
    </>
  );
}

const styles = StyleSheet.create({
  repair: { marginHorizontal: 16, marginTop: 16 },
  repairAbovePanel: { marginBottom: 16 },
  inRoom: { flexGrow: 1, padding: 16 },
  outsideRooms: { paddingHorizontal: 16 },
  heading: { paddingHorizontal: 16, paddingTop: 20, paddingBottom: 8 },
});
