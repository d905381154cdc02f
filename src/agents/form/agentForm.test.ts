import { expect, test, vi } from 'vitest';
import { anAgent, machineWith } from '@/agents/testing/agentFixtures';
import type { Agent } from '@/model/agent/agent';
import {
  DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY as FULL,
  DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY as RESTRICTED,
} from '@/model/agent/permissionPolicy';
import { aProject, aSession } from '@/projects/testing/heldAccount';
import { draftOfValues } from './agentDraft';
import { createAgentForm } from './agentForm';
import type { FormChoice } from './formChoices';
import { type FormSurroundings, getAgentWorkspaceProjects } from './formSurroundings';
import { hasUnsavedChanges } from './unsavedChanges';

const onX = { machineId: 'X', workDir: '/app', agentType: 'codex', modelId: 'big' };
const onY = { machineId: 'Y', workDir: 'C:\\work', agentType: 'cursor', modelId: 'fast' };
const X = machineWith('X', { type: 'pi' }, { type: 'claude' }, { type: 'codex' });
const Y = machineWith('Y', { type: 'cursor' });

function openForm(agent: Agent | null, around: Partial<FormSurroundings> = {}) {
  const questions = { askConsent: vi.fn(async () => true), tellUnsupported: vi.fn() };
  const form = createAgentForm(questions);
  form.surround({ machines: [X, Y], projects: [onX, onY], ...around });
  if (agent) form.follow(agent);
  return { ...form, ...questions, values: () => form.getState().values };
}
const place = ({ values }: ReturnType<typeof openForm>) => {
  const { machineId, workDir, runtimeAdapter, modelId } = values();
  return [machineId, workDir, runtimeAdapter, modelId];
};

test.each([
  [{}, ['X', '/app', 'codex', 'big']],
  [{ projects: [] }, ['', '', null, null]],
  [{ machines: [Y], projects: [] }, ['Y', '', 'cursor', null]],
  [{ projects: [{ ...onY, agentType: 'pi' }] }, ['Y', 'C:\\work', 'cursor', null]],
])('a new agent starts where it can, case %#', (around, start) => {
  expect(place(openForm(null, around))).toEqual(start);
});

test.each([
  ['　～／项目／甲 ', '~/项目/甲'],
  ['/srv/甲／乙', '/srv/甲／乙'],
])('the directory typed as "%s" is %s', (workDir, path) => {
  const form = openForm(null);
  form.choose({ type: 'fields', fields: { workDir } });
  expect(draftOfValues(form.values()).workDir).toBe(path);
});

test.each<[FormChoice, unknown[]]>([
  [{ type: 'machine', machineId: 'X' }, ['X', '/app', 'claude', null]],
  [{ type: 'runtime', runtimeAdapter: 'claude' }, ['X', '/app', 'claude', null]],
  [{ type: 'project', project: { ...onY, machineId: 'X' } }, ['X', 'C:\\work', 'codex', 'big']],
  [{ type: 'project', project: onY }, ['Y', 'C:\\work', 'cursor', 'fast']],
  [{ type: 'project', project: { ...onX, machineId: 'Y' } }, ['Y', '/app', 'cursor', null]],
  [{ type: 'fields', fields: { workDir: ' ' } }, ['X', '/app', 'codex', 'big']],
])('after %j', (choice, after) => {
  const form = openForm(null);
  form.choose(choice);
  expect(place(form)).toEqual(after);
});

test('projects that arrive late leave alone what was typed', () => {
  const form = openForm(null, { machines: [Y], projects: [] });
  form.choose({ type: 'fields', fields: { displayName: '小林' } });
  form.surround({ machines: [Y], projects: [onY] });
  expect(form.values()).toMatchObject({ displayName: '小林', workDir: 'C:\\work' });
});

test('a project offers its defaults, else what was last used in it', () => {
  const projects = [
    { ...aProject('X', '/app', '2026-03-01T00:00:00Z'), defaultAgentType: 'claude' },
    aProject('X', '/empty', '2026-01-01T00:00:00Z'),
  ];
  const sessions = [
    aSession('1', { modelId: 'big' }),
    aSession('2', { workDir: '/used', modelId: 'big', lastActivityAt: '2026-02-01T00:00:00Z' }),
  ];
  expect(getAgentWorkspaceProjects(sessions, projects)).toMatchObject([
    { workDir: '/app', agentType: 'claude', modelId: null },
    { workDir: '/used', agentType: 'codex', modelId: 'big' },
    { workDir: '/empty', agentType: null, modelId: null },
  ]);
});

test.each<Partial<Agent>>([
  {},
  { displayName: ' padded ', runtimeAdapter: 'openclaw' },
  { sessionMode: 'manager', managerConfig: null },
])('an untouched agent has nothing to save: %j', (fields) => {
  const agent = anAgent('a', fields);
  const form = openForm(agent);
  expect(hasUnsavedChanges(form.getState())).toBe(false);
  expect(form.values().modelId).toBeNull();
});

test("a manager's workers follow its runtime and model, and go with the mode", () => {
  const form = openForm(anAgent('a', { sessionMode: 'manager' }));
  form.choose({ type: 'fields', fields: { modelId: 'big' } });
  expect(draftOfValues(form.values()).managerConfig).toEqual({
    defaultWorkerAgentType: 'codex',
    defaultWorkerModelId: 'big',
  });
  form.choose({ type: 'fields', fields: { sessionMode: 'standard' } });
  expect(draftOfValues(form.values()).managerConfig).toBeNull();
});

const HOST = { ...RESTRICTED, fileAccess: 'host-full' } as const;
test.each([
  [FULL, 'partial', 'print', { hostFullAccess: true, limitedProtection: false }],
  [FULL, 'hard', undefined, undefined],
  [RESTRICTED, 'hard', 'print', undefined],
  [RESTRICTED, 'partial', 'print', { hostFullAccess: false, limitedProtection: true }],
  [HOST, 'hard', 'print', { hostFullAccess: true, limitedProtection: false }],
])('the confirmation, case %#', async (permissionPolicy, level, executableFingerprint, flags) => {
  const managedAgentProtection = { level, executableFingerprint, platform: 'linux' };
  const machines = [machineWith('X', { type: 'codex', managedAgentProtection })];
  const draft = await openForm(anAgent('a', { permissionPolicy }), { machines }).prepareSubmit();
  expect(draft?.permissionPolicy).toEqual(permissionPolicy);
  expect(draft?.permissionConfirmation).toEqual(
    flags && {
      ...{ runtimeAdapter: 'codex', platform: 'linux', executableFingerprint },
      ...{ executionMode: permissionPolicy.executionMode, ...flags },
    },
  );
});

test.each<[Partial<Agent>, string[]]>([
  [{ description: '\u3000' }, []],
  [{ machineId: 'Y' }, ['native-full']],
  [{ permissionPolicy: RESTRICTED }, ['restricted']],
])('no draft and no question of consent, case %#', async (fields, told) => {
  const form = openForm(anAgent('a', fields));
  expect(await form.prepareSubmit()).toBeNull();
  expect(form.tellUnsupported.mock.calls.flat()).toEqual(told);
  expect(form.askConsent).not.toHaveBeenCalled();
});
