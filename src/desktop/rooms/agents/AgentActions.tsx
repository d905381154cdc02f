import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { View } from 'react-native';
import { useParticipationActionGuard } from '@/agents/participation/AgentParticipationMutationBoundary';
import {
  getSessionLiveActivity,
  nextSessionActivityExpiry,
  type Session,
} from '@/model/session/session';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import {
  agentConfirmation,
  type ParticipationAction,
} from '@/rooms/agents/participation/actionTexts';
import { liveSession } from '@/rooms/agents/participation/agentRun';
import type { RoomAgentSnapshot } from '@/rooms/agents/participation/roomAgentSnapshot';
import { DesktopConfirmation } from '@/ui/desktop/DesktopConfirmation';
import { Row } from '@/ui/list/Row';
import { Section } from '@/ui/list/Section';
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

/** What the person can do with an agent in a room. Each action needs a confirmation. */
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
  const { busy, toConfirm } = state;
  const row = (action: ParticipationAction) => ({
    rowRef: rows[action],
    busy: busy === action,
    disabled: isLocked,
    onPress: () => guard.request(() => void panel.actions.ask(action)),
    testID: `desktop-agent-${action}`,
  });
  return (
    <>
      <Section>
        {onEnterRoom && (
          <Row
            icon="chatbubbles-outline"
            title={t('agent_participation_enter_room')}
            disabled={!!busy}
            onPress={() => guard.request(() => onEnterRoom(data.session))}
          />
        )}
        {getSessionLiveActivity(session) && (
          <Row
            destructive
            icon="stop-circle-outline"
            title={t('agent_task_stop_action')}
            {...row('stop')}
          />
        )}
        <Row
          icon="refresh"
          chevron={false}
          title={t(
            busy === 'restart' ? 'session_restart_busy' : 'agent_participation_restart_short',
          )}
          {...row('restart')}
        />
        <Row
          destructive
          icon="exit-outline"
          title={t('agent_participation_leave_short')}
          {...row('remove')}
        />
      </Section>
      {toConfirm && (
        <DesktopConfirmation
          {...agentConfirmation(toConfirm.action, toConfirm, t)}
          cancelLabel={t('cancel')}
          returnFocusRef={rows[toConfirm.action]}
          onCancel={panel.actions.cancel}
          onConfirm={() => void panel.actions.confirm()}
        />
      )}
    </>
  );
}
