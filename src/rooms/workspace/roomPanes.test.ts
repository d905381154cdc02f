import { expect, test } from 'vitest';
import { followAgents, type RoomPanes, selectPane } from './roomPanes';
import type { RoomWorkspaceAgent } from './roomWorkspacePages';

/** "Li:2" is the agent Li in its second session. "Li:2:new" is the same, after Li was added again. */
function agentOf(text: string): RoomWorkspaceAgent {
  const [name = '', number, membership = ''] = text.split(':');
  return {
    name,
    agentIdentityId: name,
    membershipId: name + membership,
    sessionId: `${name}:${number}`,
  };
}

/** The pages, for example "Li:1 (Mo:1)". The private chat that the person sees is in brackets. */
function describe({ agents, activeSessionId, lastAgent }: RoomPanes, isSideBySide: boolean) {
  const seen = isSideBySide || activeSessionId ? lastAgent : null;
  return agents
    .map((agent) => `${agent.sessionId}${agent.isRemoved ? ' removed' : ''}`)
    .map((text, index) => (agents[index] === seen ? `(${text})` : text))
    .join(' ');
}

test.each([
  // Each step is a new list of the room's agents, or a press on the tab of an agent or of the group.
  [false, ['Li:1 Mo:1', 'press Mo:1', 'Mo:1 Al:1 Li:1'], '(Mo:1) Al:1 Li:1'],
  [false, ['Li:1 Mo:1', 'press Mo:1', 'Li:1 Mo:2'], 'Li:1 (Mo:2)'],
  [false, ['Li:1 Mo:1 Al:1', 'press Mo:1', 'Li:1 Al:1'], 'Li:1 (Mo:1 removed) Al:1'],
  [false, ['Li:1 Mo:1', 'press Mo:1', 'Li:1', 'Li:1 Al:1'], 'Li:1 (Mo:1 removed) Al:1'],
  [false, ['Li:1 Mo:1', 'press Mo:1', 'Li:1', 'press Mo:1'], 'Li:1 (Mo:1 removed)'],
  [false, ['Li:1 Mo:1', 'press Mo:1', 'Li:1', 'press Li:1'], '(Li:1)'],
  [false, ['Li:1 Mo:1', 'press Mo:1', 'Li:1', 'press group'], 'Li:1'],
  [false, ['Li:1 Mo:1', 'press Mo:1', 'Li:1', 'Li:1 Mo:2:new'], 'Li:1 (Mo:2)'],
  [false, ['Li:1 Mo:1', 'press Mo:1', 'press group', 'Li:1'], 'Li:1'],
  [true, ['Li:1 Mo:1', 'Al:1 Mo:1 Li:1'], 'Al:1 Mo:1 (Li:1)'],
  [true, ['Li:1 Mo:1', 'Mo:1'], '(Li:1 removed) Mo:1'],
  [true, ['Li:1', ''], '(Li:1 removed)'],
  [true, ['Li:1 Mo:1', 'Mo:1', 'press group'], '(Mo:1)'],
])('beside the group: %s, after %j the private chats are %s', (isSideBySide, steps, expected) => {
  let panes: RoomPanes = { agents: [], activeSessionId: null, lastAgent: null };
  let present: RoomWorkspaceAgent[] = [];
  for (const step of steps) {
    const [, pressed] = step.split('press ');
    if (pressed) panes = selectPane(panes, pressed === 'group' ? null : pressed);
    else present = step.split(' ').filter(Boolean).map(agentOf);
    panes = followAgents(panes, { present, hasAsked: true, isSideBySide });
  }
  expect(describe(panes, isSideBySide)).toBe(expected);
});
