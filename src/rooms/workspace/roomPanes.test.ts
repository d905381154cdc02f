import { expect, test } from 'vitest';
import { closePane, followAgents, type RoomPanes, selectPane } from './roomPanes';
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
  // Each step is a new list of the room's agents, the selection of a page, or the closing of the chat.
  [false, ['Li:1 Mo:1', 'select Mo:1', 'Mo:1 Al:1 Li:1'], '(Mo:1) Al:1 Li:1'],
  [false, ['Li:1 Mo:1', 'select Mo:1', 'Li:1 Mo:2'], 'Li:1 (Mo:2)'],
  [false, ['Li:1 Mo:1 Al:1', 'select Mo:1', 'Li:1 Al:1'], 'Li:1 (Mo:1 removed) Al:1'],
  [false, ['Li:1 Mo:1', 'select Mo:1', 'Li:1', 'Li:1 Al:1'], 'Li:1 (Mo:1 removed) Al:1'],
  [false, ['Li:1 Mo:1', 'select Mo:1', 'Li:1', 'select Mo:1'], 'Li:1 (Mo:1 removed)'],
  [false, ['Li:1 Mo:1', 'select Mo:1', 'Li:1', 'select Li:1'], '(Li:1)'],
  [false, ['Li:1 Mo:1', 'select Mo:1', 'Li:1', 'select group'], 'Li:1'],
  [false, ['Li:1 Mo:1', 'select Mo:1', 'Li:1', 'Li:1 Mo:2:new'], 'Li:1 (Mo:2)'],
  [false, ['Li:1 Mo:1', 'select Mo:1', 'select group', 'Li:1'], 'Li:1'],
  [true, ['Li:1 Mo:1', 'Al:1 Mo:1 Li:1'], 'Al:1 Mo:1 (Li:1)'],
  [true, ['Li:1 Mo:1', 'Mo:1'], '(Li:1 removed) Mo:1'],
  [true, ['Li:1', ''], '(Li:1 removed)'],
  [true, ['Li:1 Mo:1', 'select Mo:1', 'select group', 'Li:1 Mo:1'], 'Li:1 (Mo:1)'],
  [true, ['Li:1 Mo:1', 'Mo:1', 'select group'], '(Li:1 removed) Mo:1'],
  [true, ['Li:1 Mo:1', 'Mo:1', 'close'], '(Mo:1)'],
])('beside the group: %s, after %j the private chats are %s', (isSideBySide, steps, expected) => {
  let panes: RoomPanes = { agents: [], activeSessionId: null, lastAgent: null };
  let present: RoomWorkspaceAgent[] = [];
  for (const step of steps) {
    const [, selected] = step.split('select ');
    if (step === 'close') panes = closePane(panes);
    else if (selected) panes = selectPane(panes, selected === 'group' ? null : selected);
    else present = step.split(' ').filter(Boolean).map(agentOf);
    panes = followAgents(panes, { present, hasAsked: true, isSideBySide });
  }
  expect(describe(panes, isSideBySide)).toBe(expected);
});
