import { expect, test, vi } from 'vitest';
import type { AgentFormValues } from '@/agents/form/agentDraft';
import { hasUnsavedChanges } from '@/agents/form/unsavedChanges';
import { anAgent, holdNext, machineWith, started } from '@/agents/testing/agentFixtures';
import type { Agent } from '@/model/agent/agent';
import { createDesktopAgentEditor, type DesktopAgentEditorPorts } from './desktopAgentEditor';

const codex = {
  type: 'codex',
  managedAgentProtection: { level: 'hard', executableFingerprint: 'f' },
};
const PICTURE = Uint8Array.of(1);

function open(opened: Partial<Agent> | null = {}, machines = [machineWith('X', codex)]) {
  const storedAgent = { ...anAgent('a'), isEditable: true, ...opened };
  type Ports = DesktopAgentEditorPorts;
  const ports = {
    isSignedIn: vi.fn(() => true),
    createOperationId: () => `${ports.saveAgent.mock.calls.length}`,
    pickAvatar: vi.fn<Ports['pickAvatar']>(async () => PICTURE),
    reconcile: vi.fn(async () => {}),
    onSaved: vi.fn(),
    onDeleted: vi.fn(),
    onFailed: vi.fn(),
    getNewestAgent: vi.fn<Ports['getNewestAgent']>(async (id) => ({ ...storedAgent, id })),
    deleteAgent: vi.fn<Ports['deleteAgent']>(async () => {}),
    setAvatar: vi.fn<Ports['setAvatar']>(async () => {}),
    removeAvatar: vi.fn<Ports['removeAvatar']>(async () => {}),
    saveAgent: vi.fn<Ports['saveAgent']>(async ({ agentId = 'new', draft }) => {
      Object.assign(storedAgent, draft);
      return { agentId, requiresRestart: false };
    }),
  };
  const editor = started(createDesktopAgentEditor(ports, opened && { ...storedAgent }));
  editor.form.setAvailable({ machines, projects: [] });
  const edit = (fields: Partial<AgentFormValues>) => editor.choose({ type: 'fields', fields });
  const name = (displayName: string) => edit({ displayName });
  const values = () => editor.form.getState().values;
  const isChanged = () =>
    hasUnsavedChanges({ ...editor.form.getState(), avatar: editor.getState().avatar });
  const message = () => editor.getState().message?.key;
  return { ...ports, editor, edit, name, values, message, isChanged };
}

test('if saving a new agent’s picture fails, the next save sends the picture again, with newer changes', async () => {
  const { editor, edit, name, saveAgent, setAvatar, onSaved, message, isChanged } = open(null);
  edit({ displayName: 'Ada', description: 'D', workDir: '/a' });
  await editor.chooseAvatar();
  setAvatar.mockRejectedValueOnce(new Error('no'));
  await editor.submit();
  expect([message(), onSaved.mock.calls.length]).toEqual(['agents_avatar_save_failed', 0]);

  name('Lovelace');
  await editor.submit();
  expect(saveAgent.mock.calls.map(([{ agentId, draft }]) => [agentId, draft.displayName])).toEqual([
    [undefined, 'Ada'],
    ['new', 'Lovelace'],
  ]);
  expect(setAvatar).toHaveBeenLastCalledWith('new', PICTURE);
  expect(onSaved).toHaveBeenCalledExactlyOnceWith('new');
  expect(isChanged()).toBe(false);
});

test('if only the picture is new, only the picture is saved; a name that is changed back counts as unchanged', async () => {
  const { editor, name, saveAgent, setAvatar, isChanged } = open();
  name('b');
  expect(isChanged()).toBe(true);
  name('a');
  expect(isChanged()).toBe(false);
  await editor.chooseAvatar();
  expect(isChanged()).toBe(true);
  await editor.submit();
  expect([saveAgent.mock.calls.length, setAvatar.mock.calls.length]).toEqual([0, 1]);
});

test.each([true, false])(
  'a change by another device updates the fields that the person has not edited; announced by the host: %s',
  async (isAnnounced) => {
    const { editor, name, values, saveAgent, getNewestAgent, isChanged } = open();
    name('Mine');
    const agent = {
      ...anAgent('a', { displayName: 'Theirs', description: 'New' }),
      isEditable: true,
    };
    getNewestAgent.mockResolvedValueOnce(agent);
    if (isAnnounced) {
      editor.follow(agent);
      expect(values()).toMatchObject({ displayName: 'Mine', description: 'New' });
    }
    await editor.submit();
    expect(saveAgent.mock.lastCall?.[0].draft).toMatchObject({
      displayName: 'Mine',
      description: 'New',
    });
    expect(isChanged()).toBe(false);
  },
);

test.each([
  ['cannot be read', () => Promise.reject(new Error('OLD_COPY'))],
  ['have permissions of a newer version', async () => ({ ...anAgent('a'), isEditable: false })],
])('if the newest settings %s, nothing is saved and the edit stays', async (_, read) => {
  const { editor, name, values, saveAgent, getNewestAgent, message, onSaved } = open();
  name('b');
  getNewestAgent.mockImplementationOnce(read);
  await editor.submit();
  expect([message(), values().displayName]).toEqual(['agents_save_unread', 'b']);
  expect(saveAgent).not.toHaveBeenCalled();
  await editor.submit();
  expect(onSaved).toHaveBeenCalledOnce();
});

test('if the host does not return a saved agent yet, the next save only reads the agent again', async () => {
  const { editor, name, values, saveAgent, getNewestAgent, message, onSaved } = open();
  name('b');
  getNewestAgent.mockResolvedValueOnce(null).mockResolvedValueOnce(null);
  await editor.submit();
  expect(message()).toBe('agents_save_projection_pending');
  name('c');
  await editor.submit();
  expect(saveAgent).toHaveBeenCalledTimes(1);
  expect(onSaved).toHaveBeenCalledTimes(1);
  expect([editor.getState().lock, values().displayName]).toEqual([null, 'b']);
});

test.each([
  ['agent_save_uncertain', 'agents_save_result_unknown', 'uncertain'],
  ['agent_of_tomorrow', 'agents_save_result_unknown', 'uncertain'],
  ['agent_editor_busy', 'agents_save_failed', null],
  [
    'agent_validation_failed:agent_validation_workdir_not_found',
    'agents_validation_workdir_not_found',
    null,
  ],
])('the failure "%s" shows %s; the form is locked: %s', async (failure, key, lock) => {
  const { editor, name, saveAgent, message } = open();
  saveAgent.mockRejectedValueOnce(new Error(failure));
  name('b');
  await editor.submit();
  expect([message(), editor.getState().lock]).toEqual([key, lock]);
  name('c');
  await editor.submit();
  expect(saveAgent).toHaveBeenCalledTimes(lock ? 1 : 2);
});

test.each([
  [null, 'agents_create_failed'],
  [{}, 'agents_save_failed'],
])(
  'a refusal without a reason says whether creating or saving has failed: %j',
  async (opened, key) => {
    const { edit, editor, saveAgent, message } = open(opened);
    saveAgent.mockRejectedValueOnce(new Error('agent_validation_failed:agent_validation_failed'));
    edit({ displayName: 'Ada', description: 'D', workDir: '/a' });
    await editor.submit();
    expect(message()).toBe(key);
  },
);

test('an agent whose machine was removed is not saved', async () => {
  const { edit, editor, saveAgent, message } = open({}, []);
  edit({ workDir: '/b' });
  await editor.submit();
  expect([message(), saveAgent.mock.calls.length]).toEqual(['machine_not_found', 0]);
});

test('after another account has signed in nothing more is sent or reported', async () => {
  const { editor, name, saveAgent, isSignedIn, setAvatar, onSaved } = open();
  name('b');
  await editor.chooseAvatar();
  const answer = holdNext(saveAgent);
  const saving = editor.submit();
  isSignedIn.mockReturnValue(false);
  await answer({ agentId: 'a', requiresRestart: false });
  await saving;
  expect([setAvatar.mock.calls.length, onSaved.mock.calls.length]).toEqual([0, 0]);
});

test.each([
  ['announced by the host', true],
  ['found by the save', false],
])(
  'after a deletion by another device, %s, the text stays and nothing more is saved',
  async (_, isAnnounced) => {
    const { editor, name, values, message, saveAgent, getNewestAgent, onDeleted } = open();
    name('Mine');
    saveAgent.mockRejectedValue(new Error('agent_save_failed'));
    getNewestAgent.mockResolvedValue(null);
    if (isAnnounced) editor.markDeleted();
    await editor.submit();
    await editor.submit();
    expect([message(), values().displayName]).toEqual(['failure_gone', 'Mine']);
    expect(saveAgent).toHaveBeenCalledTimes(isAnnounced ? 0 : 1);
    await editor.remove();
    expect(onDeleted).toHaveBeenCalledOnce();
  },
);

test('a page that was left waits for the running save, and its failure is reported', async () => {
  const { editor, name, setAvatar, onFailed } = open();
  name('b');
  await editor.chooseAvatar();
  setAvatar.mockRejectedValueOnce(new Error('no'));
  expect(editor.leave()).toBeUndefined();
  void editor.submit();
  await editor.leave();
  expect(onFailed.mock.calls).toEqual([['agents_avatar_save_failed']]);
  expect(editor.leave()).toBeUndefined();
});

test('deleting an agent that no longer exists succeeds', async () => {
  const { editor, deleteAgent, onDeleted } = open();
  deleteAgent.mockRejectedValueOnce(new Error('no'));
  expect(await editor.remove()).toBe('agents_delete_failed');
  deleteAgent.mockRejectedValueOnce(Object.assign(new Error('gone'), { code: 'NOT_FOUND' }));
  expect(await editor.remove()).toBeNull();
  expect(onDeleted).toHaveBeenCalledTimes(1);
});
