import { useTranslation } from 'react-i18next';
import type { RelayPhase } from '@/machines/presence/machinePresentation';
import { useMachinePresentationState } from '@/machines/presence/useMachinePresentationState';
import type { Agent } from '@/model/agent/agent';
import { isAgentRuntimeOffline } from '@/model/room/roomAgents';
import { hasSessionUnread } from '@/model/session/sessionList';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { getAgentRoomParticipationSummary } from './agentListRules';
import { describeAgent } from './describeAgent';

/** What a list says of one agent. */
export function useAgentRow(agent: Agent, relayPhase: RelayPhase) {
  const { t } = useTranslation();
  const isOffline = useIsOffline(agent, relayPhase);
  const hasUnread = useSessionsStore(({ sessions }) =>
    agent.sessions.some((link) =>
      sessions.some((session) => session.id === link.id && hasSessionUnread(session)),
    ),
  );
  const rooms = getAgentRoomParticipationSummary(agent.sessions);
  const spoken = [
    describeAgent(t, agent.displayName, isOffline, rooms),
    ...(hasUnread ? [t('agents_unread')] : []),
  ].join(', ');
  return { isOffline, hasUnread, rooms, spoken };
}

/** Without the relay nothing is known of any machine, so nothing is said. */
function useIsOffline({ machineId, availability }: Agent, relayPhase: RelayPhase): boolean {
  const online = useMachinesStore(
    ({ machines }) => machines.find(({ id }) => id === machineId)?.online,
  );
  const machine = useMachinePresentationState(online, relayPhase, machineId);
  if (relayPhase !== 'connected') return false;
  return machine === 'reconnecting' || machine === 'offline' || isAgentRuntimeOffline(availability);
}
