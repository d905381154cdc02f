import { useFocusEffect } from 'expo-router';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useAccountId } from '@/agents/agentPorts';
import { editAgentHref } from '@/agents/agentRoutes';
import { AgentOverview } from '@/agents/detail/AgentOverview';
import { useParticipationActionGuard } from '@/agents/participation/AgentParticipationMutationBoundary';
import { useDesktopNavigationRouter } from '@/desktop/window/navigation/useDesktopNavigationRouter';
import { ConversationRuntime } from '@/rooms/agents/participation/ConversationRuntime';
import type { RoomAgentParticipationProps } from '@/rooms/agents/participation/RoomAgentParticipation';
import { mayManageRoomAgent } from '@/rooms/agents/participation/roomAgentSnapshot';
import { ConversationSchedules } from '@/schedules/ConversationSchedules';
import { LoadState } from '@/ui/status/LoadState';
import { useLatest } from '@/ui/useLatest';
import { useModel, useModelState } from '@/ui/useModel';
import { AgentActions } from './AgentActions';
import { AgentFeedback } from './AgentFeedback';
import { DesktopRoomAgentModeControl } from './DesktopRoomAgentModeControl';
import { createDesktopParticipation } from './desktopParticipation';

/** Shows and manages the person's own agent in one room. */
export function DesktopRoomAgentParticipation(props: RoomAgentParticipationProps) {
  const { roomId, agentIdentityId, showOverview = true, onEdit } = props;
  const { t } = useTranslation();
  const router = useDesktopNavigationRouter();
  const accountId = useAccountId();
  const guard = useParticipationActionGuard();
  const latest = useLatest(props);
  const [{ data, failed }, panel] = useModel(
    () =>
      createDesktopParticipation(
        { accountId, roomId, agentIdentityId },
        {
          onBusy: guard.setBusy,
          onUpdated: () => latest().onUpdated?.(),
          onRestarted: (...sessions) => latest().onRestarted?.(...sessions),
          onRemoved: () => latest().onRemoved?.(),
        },
      ),
    [accountId, roomId, agentIdentityId, guard, latest],
  );
  const actions = useModelState(panel.actions);
  const isModeBusy = !!useModelState(panel.mode).pending;
  useFocusEffect(panel.focus);

  const retry = () => guard.request(() => void panel.actions.retry());
  const feedback = <AgentFeedback state={actions} onRetry={retry} />;
  if (!data) {
    return (
      <View style={styles.panel} testID="desktop-agent-participation">
        {feedback}
        {failed && !actions.busy && !actions.error ? (
          <LoadState
            state="failed"
            text={t('agent_participation_load_failed')}
            onRetry={panel.refresh}
          />
        ) : (
          (!actions.error || actions.busy) && <LoadState state="loading" />
        )}
      </View>
    );
  }

  const isLocked =
    !!actions.busy || actions.isBlocked || !mayManageRoomAgent(data, failed, accountId);
  const edit = () =>
    onEdit ? onEdit(agentIdentityId) : router.navigate(editAgentHref(agentIdentityId));
  return (
    <View style={styles.panel} testID="desktop-agent-participation">
      {showOverview && (
        <AgentOverview compact agent={data.agent} onEdit={() => guard.request(edit)} />
      )}
      <DesktopRoomAgentModeControl data={data} change={panel.mode} disabled={isLocked} />
      {feedback}
      <ConversationRuntime data={data} />
      {data.member.ownerUserId === accountId && (
        <ConversationSchedules sessionId={data.session.id} />
      )}
      <AgentActions
        panel={panel}
        data={data}
        state={actions}
        isLocked={isLocked || isModeBusy}
        onEnterRoom={failed ? undefined : props.onEnterRoom}
      />
    </View>
  );
}

const styles = StyleSheet.create({ panel: { gap: 16 } });
