import { useFocusEffect } from 'expo-router';
import { type RefObject, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StyleSheet, View } from 'react-native';
import { useAccountId } from '@/agents/agentPorts';
import { editAgentHref } from '@/agents/agentRoutes';
import { AgentOverview } from '@/agents/detail/AgentOverview';
import { useParticipationActionGuard } from '@/agents/participation/AgentParticipationMutationBoundary';
import { useDesktopNavigationRouter } from '@/desktop/shell/navigation/useDesktopNavigationRouter';
import type { PlainMessageKey } from '@/i18n/keys';
import { getAgentDisplayName } from '@/model/agentDisplay';
import { getSessionLiveActivity, type Session } from '@/model/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { nextSessionActivityExpiry } from '@/projects/session-row/sessionDisplay';
import type { ParticipationAction } from '@/rooms/agents/participation/participationActions';
import {
  mayManageRoomAgent,
  type RoomAgentSnapshot,
  roomAgentRuntime,
} from '@/rooms/agents/participation/roomAgentSnapshot';
import { liveSession } from '@/rooms/agents/participation/runningTask';
import { ConversationSchedules } from '@/schedules/ConversationSchedules';
import { DesktopConfirmation } from '@/ui/desktop/DesktopConfirmation';
import { DesktopMachineAction } from '@/ui/desktop/DesktopMachineAction';
import { DesktopRow } from '@/ui/desktop/DesktopRow';
import { DesktopSection } from '@/ui/desktop/DesktopSection';
import { ErrorLine } from '@/ui/ErrorLine';
import { LoadState } from '@/ui/LoadState';
import { Text } from '@/ui/Text';
import { useLatest } from '@/ui/useLatest';
import { useModel, useModelState } from '@/ui/useModel';
import { useRedrawAt } from '@/ui/useRedrawAt';
import { DesktopRoomAgentModeControl } from './DesktopRoomAgentModeControl';
import { createDesktopParticipation, type DesktopParticipation } from './desktopParticipation';
import type { RoomAgentActionsState } from './roomAgentActions';

interface Props {
  roomId: string;
  agentIdentityId: string;
  /** Off inside a page that says itself who the agent is. */
  showOverview?: boolean;
  /** In place of opening the agent's settings. */
  onEdit?(agentIdentityId: string): void;
  onEnterRoom?(session: Session): void;
  /** The work mode has changed. */
  onUpdated?(): void;
  onRestarted?(previousSessionId: string, session: Session): void;
  onRemoved?(): void;
}

/** Shows and manages one's own agent in one room. */
export function DesktopRoomAgentParticipation(props: Props) {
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
          onModeBusy: guard.setBusy,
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

  const feedback = <Feedback state={actions} onRetry={panel.actions.retry} />;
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
      <Runtime data={data} />
      {data.member.ownerUserId === accountId && (
        <ConversationSchedules desktop sessionId={data.session.id} />
      )}
      <Actions
        {...{ panel, data }}
        state={actions}
        isLocked={isLocked || isModeBusy}
        onEnterRoom={failed ? undefined : props.onEnterRoom}
      />
    </View>
  );
}

const FAILURES: Record<string, PlainMessageKey> = {
  room_agent_session_running: 'session_restart_running',
  room_agent_machine_offline: 'session_restart_offline',
  room_agent_no_active_task: 'agent_task_stop_not_running',
  agent_stop_failed: 'agent_task_stop_failed',
  room_agent_projection_pending: 'room_agent_projection_pending',
};

/** What the last action has come to, if not to what was wanted. */
function Feedback({ state, onRetry }: { state: RoomAgentActionsState; onRetry(): void }) {
  const { t } = useTranslation();
  const { error, isBlocked, canRetry, busy } = state;
  if (!error) return null;
  const other = isBlocked ? 'room_agent_result_unknown' : 'spaces_manage_action_failed';
  return (
    <View style={styles.feedback} testID="desktop-agent-feedback">
      <ErrorLine text={t(FAILURES[error] ?? other)} style={styles.words} />
      {canRetry && (
        <DesktopMachineAction compact label={t('retry')} busy={!!busy} onPress={onRetry} />
      )}
    </View>
  );
}

/** How the agent's conversation runs. Draws nothing while that is as the agent is set. */
function Runtime({ data }: { data: RoomAgentSnapshot }) {
  const { t } = useTranslation();
  const [expanded, setExpanded] = useState(false);
  const { model, different } = roomAgentRuntime(data);
  const { agentType, workDir, sessionMode } = data.session;
  if (!different) return null;
  return (
    <DesktopSection>
      <DesktopRow
        label={t('agent_participation_current_runtime')}
        expanded={expanded}
        onPress={() => setExpanded(!expanded)}
      />
      {expanded && (
        <View style={styles.facts}>
          <Text step="desktop.metadata" tone="secondary">
            {t('agent_participation_runtime_note')}
          </Text>
          <Text selectable step="desktop.body">
            {`${getAgentDisplayName(agentType)} · ${model ?? t('agents_default_model')}`}
          </Text>
          <Text selectable step="desktop.body">
            {workDir}
          </Text>
          <Text step="desktop.body">
            {t(sessionMode === 'manager' ? 'session_mode_manager' : 'session_mode_standard')}
          </Text>
        </View>
      )}
    </DesktopSection>
  );
}

interface ActionsProps extends Pick<Props, 'onEnterRoom'> {
  panel: DesktopParticipation;
  data: RoomAgentSnapshot;
  state: RoomAgentActionsState;
  isLocked: boolean;
}

function Actions({ panel, data, state, isLocked, onEnterRoom }: ActionsProps) {
  const { t } = useTranslation();
  const guard = useParticipationActionGuard();
  const session = useSessionsStore((store) => liveSession(data.session, store));
  useRedrawAt(nextSessionActivityExpiry([session], Date.now()));
  const rows = {
    stop: useRef<View>(null),
    restart: useRef<View>(null),
    remove: useRef<View>(null),
  };
  const { busy, asked } = state;
  const row = (action: ParticipationAction) => ({
    rowRef: rows[action],
    busy: busy === action,
    disabled: isLocked,
    onPress: () => guard.request(() => panel.actions.ask(action)),
    testID: `desktop-agent-${action}`,
  });
  return (
    <>
      <DesktopSection>
        {onEnterRoom && (
          <DesktopRow
            icon="chatbubbles-outline"
            label={t('agent_participation_enter_room')}
            disabled={!!busy}
            onPress={() => guard.request(() => onEnterRoom(data.session))}
          />
        )}
        {getSessionLiveActivity(session) && (
          <DesktopRow
            destructive
            icon="stop-circle-outline"
            label={t('agent_task_stop_action')}
            {...row('stop')}
          />
        )}
        <DesktopRow
          icon="refresh"
          chevron={false}
          label={t(
            busy === 'restart' ? 'session_restart_busy' : 'agent_participation_restart_short',
          )}
          {...row('restart')}
        />
        <DesktopRow
          destructive
          icon="exit-outline"
          label={t('agent_participation_leave_short')}
          {...row('remove')}
        />
      </DesktopSection>
      {asked && <Question {...asked} panel={panel} returnFocusRef={rows[asked.action]} />}
    </>
  );
}

interface QuestionProps {
  action: ParticipationAction;
  agentName: string;
  panel: DesktopParticipation;
  returnFocusRef: RefObject<View | null>;
}

function Question({ action, agentName, panel, returnFocusRef }: QuestionProps) {
  const { t } = useTranslation();
  const questions = {
    stop: {
      title: t('agent_task_stop_confirm_title'),
      body: t('agent_task_stop_confirm'),
      confirmLabel: t('agent_task_stop_action'),
    },
    restart: {
      title: t('session_restart_confirm_title', { agent: agentName }),
      body: t('session_restart_confirm'),
      confirmLabel: t('session_restart_confirm_action'),
    },
    remove: {
      title: t('spaces_agent_remove_confirm_title', { name: agentName }),
      confirmLabel: t('agent_participation_leave_short'),
    },
  };
  return (
    <DesktopConfirmation
      {...questions[action]}
      destructive={action !== 'restart'}
      cancelLabel={t('cancel')}
      returnFocusRef={returnFocusRef}
      onCancel={panel.actions.cancel}
      onConfirm={() => void panel.actions.confirm()}
    />
  );
}

const styles = StyleSheet.create({
  panel: { gap: 16 },
  feedback: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  words: { flex: 1 },
  facts: { gap: 4, paddingHorizontal: 12, paddingBottom: 12 },
});
