import type { TFunction } from 'i18next';
import type { AgentRoomParticipationSummary } from './agentListRules';

/** The label of an agent's row for screen readers. */
export const describeAgent = (
  t: TFunction,
  name: string,
  isOffline: boolean,
  { active, total }: AgentRoomParticipationSummary,
  question: string | false,
): string =>
  [
    isOffline
      ? t('spaces_agent_status_accessibility', { name, status: t('spaces_agent_status_offline') })
      : name,
    question,
    active === total
      ? t('agents_room_count', { count: total })
      : t('agents_active_room_count_accessibility', { active, total }),
  ]
    .filter(Boolean)
    .join(', ');

/** The colour of the number of rooms: a warning if the agent is active in none of them. */
export const participationTone = ({ active, total }: AgentRoomParticipationSummary) =>
  total > 0 && active === 0 ? 'warning' : 'secondary';
