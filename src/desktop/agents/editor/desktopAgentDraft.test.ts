import { expect, test } from 'vitest';
import type { AgentFormValues } from '@/agents/form/agentDraft';
import { anAgent, machineWith } from '@/agents/testing/agentFixtures';
import { DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY as RESTRICTED } from '@/model/agent/permissionPolicy';
import type { MachineAgentInfo } from '@/model/machine/machine';
import { aSession } from '@/projects/testing/heldAccount';
import {
  desktopAgentDefaultModel,
  desktopAgentProjects,
  newAgentValues,
  prepareDesktopAgentDraft,
  withOnlyChoices,
} from './desktopAgentDraft';

const known = { level: 'hard', executableFingerprint: 'f' };
const codex = (fields: Partial<MachineAgentInfo> = {}): MachineAgentInfo => ({
  type: 'codex',
  managedAgentProtection: known,
  ...fields,
});
const model = (id: string, isDefault = false) => ({ id, name: id, isDefault });

test.each([
  [[], null],
  [[model('default')], null],
  [[model('m', true)], null],
  [[model('m')], 'm'],
  [[model('m'), model('n')], null],
])('of the models %j a new agent gets %s', (models, chosen) => {
  expect(desktopAgentDefaultModel(codex({ models }))).toBe(chosen);
});

test('a place counts once, with what was last done there, and only where the account may work', () => {
  const projects = desktopAgentProjects([
    aSession('a', { workDir: '/a', modelId: 'm' }),
    aSession('b', { workDir: '/a' }),
    aSession('c', { workDir: '/c', canManage: false }),
    aSession('d', { workDir: '/d', status: 'archived' }),
  ]);
  expect(projects).toEqual([{ machineId: 'X', workDir: '/a', agentType: 'codex', modelId: 'm' }]);
});

test('a new agent begins where the account last worked; what leaves no choice is filled in', () => {
  const projects = [{ machineId: 'X', workDir: '/a', agentType: 'codex', modelId: 'm' }];
  const machines = [machineWith('X', codex({ models: [model('n')] })), machineWith('Y')];
  const place = { machineId: 'X', workDir: '/a', runtimeAdapter: 'codex' };
  expect(newAgentValues({ machines, projects })).toMatchObject({ ...place, modelId: 'm' });

  const nowhere = newAgentValues({ machines, projects: [] });
  expect(nowhere).toMatchObject({ machineId: '', runtimeAdapter: null, modelId: null });
  expect(withOnlyChoices(nowhere, { machines: machines.slice(0, 1), projects })).toMatchObject({
    ...place,
    modelId: 'n',
  });
});

const values: AgentFormValues = anAgent('a');
const restricted = { permissionPolicy: RESTRICTED };

test.each<[string, Partial<AgentFormValues>, MachineAgentInfo[], unknown]>([
  ['with full access', {}, [codex()], { hostFullAccess: true, executableFingerprint: 'f' }],
  ['with full access for an unknown program', {}, [{ type: 'codex' }], null],
  ['with a restriction that holds', restricted, [codex()], undefined],
  ['with one that nobody enforces', restricted, [{ type: 'codex' }], null],
  [
    'with one that holds in part',
    restricted,
    [codex({ managedAgentProtection: { ...known, level: 'partial' } })],
    { hostFullAccess: false, limitedProtection: true },
  ],
  ['without its runtime', {}, [], null],
  ['as a manager that the runtime has not', { sessionMode: 'manager' }, [codex()], null],
  ['without a description', { description: ' ' }, [codex()], null],
])('%s', (_, change, runtimes, confirmation) => {
  const around = { machines: [machineWith('X', ...runtimes)], projects: [] };
  const draft = prepareDesktopAgentDraft({ ...values, ...change }, around, null);
  if (confirmation === null) expect(draft).toBeNull();
  else if (confirmation === undefined) expect(draft).not.toHaveProperty('permissionConfirmation');
  else expect(draft?.permissionConfirmation).toMatchObject(confirmation);
});

test('a new name needs no machine', () => {
  const nothing = { machines: [], projects: [] };
  const saved = anAgent('a');
  const renamed = { ...values, displayName: ' Ada ' };
  expect(prepareDesktopAgentDraft(renamed, nothing, saved)?.displayName).toBe('Ada');
  const moved = { ...values, workDir: '/b' };
  expect(prepareDesktopAgentDraft(moved, nothing, saved)).toBeNull();
});
