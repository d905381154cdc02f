import { expect, test, vi } from 'vitest';
import { anAgent, machineWith } from '@/agents/testing/agentFixtures';
import type { Agent } from '@/model/agent/agent';
import {
  DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY as FULL,
  DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY as RESTRICTED,
} from '@/model/agent/permissionPolicy';
import type { Machine } from '@/model/machine/machine';
import type { AgentFormValues } from './agentDraft';
import { createAgentForm } from './agentForm';
import { DESKTOP_FORM, PHONE_FORM } from './formRules';
import { prepareDesktopAgentDraft, prepareSubmit } from './submittedDraft';

const runtime = (level = 'hard', executableFingerprint?: string) => ({
  type: 'codex',
  managedAgentProtection: { level, executableFingerprint, platform: 'linux' },
});

function openForm(agent: Agent, machines: Machine[], rules = PHONE_FORM) {
  const form = createAgentForm(rules);
  form.setAvailable({ machines, projects: [] });
  form.showStored(agent);
  return form;
}

const questions = (hasConsent = true) => ({
  askConsent: vi.fn(async () => hasConsent),
  tellUnsupported: vi.fn(),
});

const RESTRICTED_BUT_ALL_FILES = { ...RESTRICTED, fileAccess: 'host-full' } as const;
const [FULL_ACCESS, PARTLY_ENFORCED] = [
  { hostFullAccess: true, limitedProtection: false },
  { hostFullAccess: false, limitedProtection: true },
];
test.each([
  [FULL, runtime('partial', 'print'), FULL_ACCESS, true],
  [FULL, runtime('hard'), undefined, false],
  [RESTRICTED, runtime('hard', 'print'), undefined, true],
  [RESTRICTED, runtime('partial', 'print'), PARTLY_ENFORCED, true],
  [RESTRICTED, runtime('partial'), undefined, false],
  [RESTRICTED_BUT_ALL_FILES, runtime('hard', 'print'), FULL_ACCESS, true],
])('the needed confirmation is sent, case %#', async (permissionPolicy, info, flags, onDesktop) => {
  const form = openForm(anAgent('a', { permissionPolicy }), [machineWith('X', info)]);
  form.choose({ type: 'fields', fields: { systemPrompt: 'Be brief' } });
  const draft = await prepareSubmit(form.getState(), questions());
  expect(draft?.permissionPolicy).toEqual(permissionPolicy);
  expect(draft?.permissionConfirmation).toEqual(
    flags && {
      runtimeAdapter: 'codex',
      platform: 'linux',
      executableFingerprint: 'print',
      executionMode: permissionPolicy.executionMode,
      ...flags,
    },
  );
  expect(prepareDesktopAgentDraft(form.getState())).toEqual(onDesktop ? draft : null);
});

test.each<[Partial<Agent>, string[]]>([
  [{ description: '\u3000' }, []],
  [{ machineId: 'gone' }, ['machine_not_found']],
  [{ runtimeAdapter: 'cursor' }, ['agents_validation_runtime_unavailable']],
  [{ runtimeAdapter: 'claude' }, ['native-full']],
  [{ permissionPolicy: RESTRICTED }, ['restricted']],
])('consent is not asked for a draft that can’t run, case %#', async (fields, told) => {
  const machine = { ...machineWith('X', { type: 'codex' }), agentList: ['codex', 'claude'] };
  const form = openForm(anAgent('a', fields), [machine]);
  form.choose({ type: 'fields', fields: { systemPrompt: 'Be brief' } });
  const { askConsent, tellUnsupported } = questions();
  expect(await prepareSubmit(form.getState(), { askConsent, tellUnsupported })).toBeNull();
  expect(tellUnsupported.mock.calls.flat()).toEqual(told);
  expect(askConsent).not.toHaveBeenCalled();
});

test('a new name can be saved even without the machine', async () => {
  const form = openForm(anAgent('a'), []);
  form.choose({ type: 'fields', fields: { displayName: 'Ada' } });
  expect(await prepareSubmit(form.getState(), questions())).toMatchObject({ displayName: 'Ada' });
});

test('without consent nothing is submitted', async () => {
  const form = openForm(anAgent('a'), [machineWith('X', runtime())]);
  expect(await prepareSubmit(form.getState(), questions(false))).toBeNull();
});

test.each<[string, Partial<AgentFormValues>, Machine[], boolean]>([
  ['a new name while the machine is missing', { displayName: ' Ada ' }, [], true],
  ['a new folder while the machine is missing', { workDir: '/b' }, [], false],
  ['no description', { description: ' ' }, [machineWith('X', runtime('hard', 'f'))], false],
  [
    'a manager on a runtime without manager mode',
    { sessionMode: 'manager' },
    [machineWith('X', runtime('hard', 'f'))],
    false,
  ],
])('whether the desktop submits %s', (_, fields, machines, isSubmitted) => {
  const form = openForm(anAgent('a'), machines, DESKTOP_FORM);
  form.choose({ type: 'fields', fields });
  expect(prepareDesktopAgentDraft(form.getState()) !== null).toBe(isSubmitted);
});
