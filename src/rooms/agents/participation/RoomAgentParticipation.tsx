/*
 * Draws the panel in which users manage their own agent in one room: work mode, runtime,
 * schedules, and stopping, restarting or removing it. One model is created per account, room and
 * agent. Its own state gives the snapshot, while panel.mode and panel.actions are models with
 * states of their own, which the child components also read. Editing, entering the room and the
 * three actions pass through the guard, which also receives the model's busy signal. Without a
 * snapshot only a loading or failure state is drawn; with one, a failed load adds a notice above
 * the settings.
 */
import { router, useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useAccountId } from '@/agents/agentPorts';
import { editAgentHref } from '@/agents/agentRoutes';
import { AgentOverview } from '@/agents/detail/AgentOverview';
import { useParticipationActionGuard } from '@/agents/participation/AgentParticipationMutationBoundary';
import { i18n } from '@/i18n/setup';
import {
  getSessionLiveActivity,
  nextSessionActivityExpiry,
  type Session,
} from '@/model/session/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { visibleName } from '@/model/text/visibleText';
import { alert, confirm } from '@/platform/dialogs';
import { accountRoomAgentPorts } from '@/rooms/agents/roomAgentPorts';
import { confirmMemberRemoval } from '@/rooms/confirmMemberRemoval';
import { ConversationSchedules } from '@/schedules/ConversationSchedules';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
import { LoadState } from '@/ui/status/LoadState';
import { Text } from '@/ui/Text';
import { useRedrawAt } from '@/ui/time/useRedrawAt';
import { useLatest } from '@/ui/useLatest';
import { useModel, useModelState } from '@/ui/useModel';
import { agentConfirmation, type ParticipationAction } from './actionTexts';
import { liveSession } from './agentRun';
import { ConversationRuntime } from './ConversationRuntime';
import { createParticipation, type Participation } from './participation';
import type { ActionsScreen } from './participationActions';
import { RoomAgentModeControl } from './RoomAgentModeControl';
import { mayManageRoomAgent, type RoomAgentSnapshot } from './roomAgentSnapshot';

export interface RoomAgentParticipationProps {
  roomId: string;
  agentIdentityId: string;
  /** False inside a page that already shows the agent's name and picture. */
  showOverview?: boolean;
  /** Called instead of opening the agent's settings. */
  onEdit?(agentIdentityId: string): void;
  /**
   * If this is left out, the row for entering the room isn't drawn.
   */
  onEnterRoom?(session: Session): void;
  /** Called when the work mode has changed. */
  onUpdated?(): void;
  onRestarted?(previousSessionId: string, session: Session): void;
  /** Called when the agent was removed and the panel is in front. The caller can then go back. */
  onRemoved?(): void;
}

/**
 * Connects the model's questions and messages to the platform's dialogs. The texts are looked up
 * when a dialog opens, not when the panel is created, so they follow the language in use at that
 * moment.
 */
const participationDialogs: ActionsScreen = {
  confirm(action, asked) {
    // The phone shows the same dialog wherever a member is removed.
    if (action === 'remove') {
      const { agent, room, openWork } = asked;
      const member = { principalType: 'agent', displayAlias: agent.displayName } as const;
      return confirmMemberRemoval(room.name, member, openWork);
    }
    // The dialog calls the text "message" where the question calls it "body"; title, confirmLabel
    // and destructive are passed on unchanged.
    const { body: message, ...question } = agentConfirmation(action, asked, i18n.t);
    return confirm({ ...question, message, cancelLabel: i18n.t('cancel') });
  },
  alert: (title, message) => alert(i18n.t(title), i18n.t(message)),
};

/** The panel of the user's own agent in one room. The caller draws the grouped background. */
export function RoomAgentParticipation(props: RoomAgentParticipationProps) {
  const { roomId, agentIdentityId, showOverview = true, onEdit } = props;
  const { t } = useTranslation();
  const accountId = useAccountId();
  const guard = useParticipationActionGuard();
  // The model calls the callbacks through this, so it reaches the props of the newest render. With
  // the callbacks themselves among the dependencies below, a caller that passes inline functions
  // would get a new model on each render.
  const latest = useLatest(props);
  const [{ data, failed }, panel] = useModel(
    () =>
      createParticipation(
        accountRoomAgentPorts(accountId),
        { roomId, agentIdentityId },
        {
          ...participationDialogs,
          onBusy: guard.setBusy,
          onUpdated: () => latest().onUpdated?.(),
          onRestarted: (...sessions) => latest().onRestarted?.(...sessions),
        },
      ),
    [accountId, roomId, agentIdentityId, guard, latest],
  );
  const { busy, isRemoved } = useModelState(panel.actions);
  useFocusEffect(panel.focus);
  useFocusEffect(
    useCallback(() => {
      // Runs when the screen gains focus and again if isRemoved changes while it is in front. A
      // removal that finishes behind another screen is therefore reported when the user comes
      // back, and the caller doesn't navigate away from a page it doesn't own.
      if (isRemoved) latest().onRemoved?.();
    }, [isRemoved, latest]),
  );

  // Used in two places: alone when nothing has been loaded, and in compact form above the settings
  // when an older snapshot is still shown.
  const failure = (
    <LoadState
      state="failed"
      compact={!!data}
      text={t('agent_participation_load_failed')}
      onRetry={panel.refresh}
      testID="participation-failed"
    />
  );
  // During a removal, loading finds no agent. This is shown as loading, not as a failure.
  if (!data) return failed && !busy && !isRemoved ? failure : <LoadState state="loading" />;

  // Locks the mode row and the three actions while an action runs or when mayManageRoomAgent says
  // no. Entering the room isn't bound to this lock: it has its own condition in Actions, which
  // leaves out the question of who may manage the agent.
  const isLocked = !!busy || !mayManageRoomAgent(data, failed, accountId);
  const edit = () =>
    onEdit ? onEdit(agentIdentityId) : router.navigate(editAgentHref(agentIdentityId));
  return (
    <View style={styles.panel} testID="participation">
      {showOverview && (
        <View>
          <AgentOverview compact agent={data.agent} onEdit={() => guard.request(edit)} />
          <Text role="heading" step="sectionTitle">
            {t('agent_participation_group_settings')}
          </Text>
          <Text step="secondary" tone="secondary" numberOfLines={2}>
            {visibleName(data.room.name)}
          </Text>
        </View>
      )}
      {failed && failure}
      <RoomAgentModeControl data={data} change={panel.mode} disabled={isLocked} />
      <ConversationRuntime data={data} />
      <ConversationSchedules sessionId={data.session.id} />
      <Actions
        panel={panel}
        data={data}
        failed={failed}
        isLocked={isLocked}
        onEnterRoom={props.onEnterRoom}
      />
    </View>
  );
}

interface ActionsProps extends Pick<RoomAgentParticipationProps, 'onEnterRoom'> {
  panel: Participation;
  data: RoomAgentSnapshot;
  failed: boolean;
  isLocked: boolean;
}

function Actions({ panel, data, failed, isLocked, onEnterRoom }: ActionsProps) {
  const { t } = useTranslation();
  const guard = useParticipationActionGuard();
  const { busy } = useModelState(panel.actions);
  // A mode change that is still being saved blocks the rows below, so that no action starts in the
  // middle of it.
  const isModeBusy = !!useModelState(panel.mode).pending;
  // The snapshot's session is only as new as the last load. Reading the store's copy lets the stop
  // row appear or vanish when a run begins or ends later.
  const session = useSessionsStore((store) => liveSession(data.session, store));
  // An activity can run out by time alone, without a change in the store. The redraw at the next
  // expiry makes the stop row go away then.
  useRedrawAt(nextSessionActivityExpiry([session], Date.now()));

  // What the three action rows have in common. During a restart, for example, busy is 'restart':
  // that row alone shows progress, while isLocked disables all three.
  const row = (action: ParticipationAction) => ({
    chevron: false,
    busy: busy === action,
    disabled: isLocked || isModeBusy,
    onPress: () => guard.request(() => void panel.actions.request(action)),
    testID: `participation-${action}`,
  });
  return (
    <>
      <Section>
        {onEnterRoom && (
          <Row
            icon="chatbubbles-outline"
            title={t('agent_participation_enter_room')}
            disabled={failed || !!busy || isModeBusy}
            onPress={() => guard.request(() => onEnterRoom(data.session))}
          />
        )}
        {getSessionLiveActivity(session) && (
          <Row icon="stop-circle-outline" title={t('agent_task_stop_action')} {...row('stop')} />
        )}
        <Row
          icon="refresh"
          title={t(
            busy === 'restart' ? 'session_restart_busy' : 'agent_participation_restart_short',
          )}
          {...row('restart')}
        />
      </Section>
      <Section>
        <Row
          destructive
          icon="exit-outline"
          title={t('agent_participation_leave_short')}
          {...row('remove')}
        />
      </Section>
    </>
  );
}

const styles = StyleSheet.create({ panel: { gap: 16 } });
