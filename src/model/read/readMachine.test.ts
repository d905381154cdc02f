import { expect, test } from 'vitest';
import { readMachine } from './readMachine';

test('an agent or model that a machine lists twice is kept once', () => {
  const models = [{ id: 'a', name: 'A' }, { id: 'a', name: 'Again' }, { id: 'b' }];
  const machine = readMachine({
    id: 'm',
    agentList: ['codex', 'claude', 'codex'],
    agents: [{ type: 'codex', models }, { type: 'codex' }],
  });
  expect(machine?.agentList).toEqual(['codex', 'claude']);
  expect(machine?.agents).toMatchObject([{ models: [{ name: 'A' }, { id: 'b' }] }]);
});
