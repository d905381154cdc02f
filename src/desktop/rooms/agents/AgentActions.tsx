import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { View } from 'react-native';
import { useParticipationActionGuard } from '@/agents/participation/AgentParticipationMutationBoundary';
import { getSessionLiveActivity, type Session } from '@/model/session/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { nextSessionActivityExpiry } from '@/projects/session-row/sessionDisplay';
import { agentQuestion, type ParticipationAction } from '@/rooms/agents/participation/actionWords';
import type { RoomAgentSnapshot } from '@/rooms/agents/participation/roomAgentSnapshot';
import { liveSession } from '@/rooms/agents/participation/runningTask';
import { DesktopConfirmation } from '@/ui/desktop/DesktopConfirmation';
import { DesktopRow } from '@/ui/desktop/DesktopRow';
import { DesktopSection } from '@/ui/desktop/DesktopSection';
import { useRedrawAt } from '@/ui/time/useRedrawAt';
import type { DesktopParticipation } from './desktopParticipation';
import type { RoomAgentActionsState } from './roomAgentActions';

interface Props {
  panel: DesktopParticipation;
  data: RoomAgentSnapshot;
  state: RoomAgentActionsState;
  isLocked: boolean;
  onEnterRoom?(session: Session): void;
}

/** What can be done with an agent in a room, each thing after a question. */
export function AgentActions({ panel, data, state, isLocked, onEnterRoom }: Props) {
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
      {asked && (
        <DesktopConfirmation
          {...agentQuestion(asked.action, asked.agentName, t)}
          cancelLabel={t('cancel')}
          returnFocusRef={rows[asked.action]}
          onCancel={panel.actions.cancel}
          onConfirm={() => void panel.actions.confirm()}
        />
      )}
    </>
  );
}
