import { useTranslation } from 'react-i18next';
import { useAgentTrouble } from '@/agents/useAgentTrouble';
import type { RelayPhase } from '@/machines/presence/machinePresentation';
import type { Agent } from '@/model/agent/agent';
import { hasSessionUnread } from '@/model/session/sessionList';
import { useSessionsStore } from '@/model/stores/sessionsStore';
import { getAgentRoomParticipationSummary } from './agentListRules';
import { describeAgent } from './describeAgent';

/** What a list says of one agent. */
export function useAgentRow(agent: Agent, relayPhase: RelayPhase) {
  const { t } = useTranslation();
  const isOffline = useAgentTrouble(agent, relayPhase) !== null;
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
