import type { TFunction } from 'i18next';
import type { PlainMessageKey } from '@/i18n/keys';
import { i18n } from '@/i18n/setup';
import type { Agent } from '@/model/agent/agent';
import { joinFacts } from '@/model/text/joinFacts';
import { visibleName } from '@/model/text/visibleText';
import { ownValue } from '@/model/value/ownValue';
import { alert } from '@/platform/dialogs';
import type { RoomAgentChoice } from './agentSelection';

export interface AddingFailure {
  /** The agent that could not be added to the room. Missing if the reason concerns all agents. */
  agentIdentityId?: string;
  reason: PlainMessageKey;
}

/** Codes of failures with a text of their own. The others have general texts, which differ on phone and desktop. */
const KNOWN_REASONS: Readonly<Record<string, PlainMessageKey>> = {
  machine_offline: 'machine_offline_error',
  machine_not_found: 'machine_not_found',
  room_agent_projection_pending: 'room_agent_projection_pending',
};

export const knownReason = (code: string): PlainMessageKey | undefined =>
  ownValue(KNOWN_REASONS, code);

/** Leaves out the failures of agents that have joined since, or that are not selected any more. */
export const failuresOf = <Failure extends AddingFailure>(
  pending: readonly RoomAgentChoice[],
  failures: readonly Failure[],
): Failure[] =>
  failures.filter(
    ({ agentIdentityId: id }) => !id || pending.some((agent) => agent.agentIdentityId === id),
  );

type Agents = readonly Pick<Agent, 'id' | 'displayName'>[];

/** One line for each reason, with the names of its agents: "Ada · Ben · Machine is offline". */
export function describeAddingFailures(
  t: TFunction,
  failures: readonly AddingFailure[],
  agents: Agents,
): string {
  const reasons = new Set(failures.map(({ reason }) => reason));
  const lines = [...reasons].map((reason) => {
    const failed = failures.filter((failure) => failure.reason === reason);
    const names = agents
      .filter(({ id }) => failed.some(({ agentIdentityId }) => agentIdentityId === id))
      .map(({ displayName }) => visibleName(displayName));
    return joinFacts(...names, t(reason));
  });
  return lines.join('\n');
}

/** For a person who has left the page on which the agents were selected. */
export const tellAddingFailures = (failures: readonly AddingFailure[], agents: Agents): void =>
  alert(i18n.t('spaces_add_agent'), describeAddingFailures(i18n.t, failures, agents));
