import { expect, test, vi } from 'vitest';
import type { DesktopAgentSaveRequest } from '@/desktop/bridge/desktopAgentPort';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { createDesktopAgentSaveController } from './saveController';

const draft = (displayName: string) => ({ displayName }) as AgentWorkspaceDraft;

function controller() {
  let made = 0;
  const save = vi.fn(async ({ agentId }: DesktopAgentSaveRequest) => ({
    agentId: agentId ?? 'new',
    requiresRestart: false,
  }));
  const createOperationId = () => `op${++made}`;
  const { submit, isUncertain } = createDesktopAgentSaveController({ createOperationId, save });
  return {
    save,
    submit: (name: string, agentId?: string) =>
      submit(draft(name), agentId).then(
        (result) => result && 'saved',
        (error) => error.message,
      ),
    isUncertain,
    operations: () => save.mock.calls.map(([{ operationId }]) => operationId),
  };
}

test.each([
  // The failure of the first save of draft "a"; the outcome of saving "a" again; the outcome of saving
  // draft "b"; the ids of the operations that were sent.
  ['agent_editor_busy', 'saved', 'saved', ['op1', 'op1', 'op2']],
  ['agent_validation_failed:\nno', 'saved', 'saved', ['op1', 'op1', 'op2']],
  ['agent_save_uncertain', 'agent_save_uncertain', 'agent_save_uncertain', ['op1']],
  ['agent_of_tomorrow', 'agent_save_uncertain', 'agent_save_uncertain', ['op1']],
  ['The host has gone', 'agent_save_uncertain', 'agent_save_uncertain', ['op1']],
])(
  'after the failure "%s", saving the same draft gives %s, and another draft %s',
  async (failure, same, other, operations) => {
    const save = controller();
    save.save.mockRejectedValueOnce(new Error(failure));
    expect(await save.submit('a', 'x')).toBe(failure);
    expect(save.isUncertain()).toBe(same === 'agent_save_uncertain');
    expect([await save.submit('a', 'x'), await save.submit('b', 'x')]).toEqual([same, other]);
    expect(save.operations()).toEqual(operations);
  },
);

test('if the host does not return a saved draft yet, no other draft can be saved', async () => {
  const save = controller();
  save.save.mockRejectedValueOnce(new Error('agent_projection_pending'));
  await save.submit('a');
  expect(await save.submit('b')).toBe('agent_projection_pending');
  expect(await save.submit('a')).toBe('saved');
  expect(save.operations()).toEqual(['op1', 'op1']);
});

test('a new agent is created once, and can then be changed', async () => {
  const save = controller();
  expect(await Promise.all([save.submit('a'), save.submit('a')])).toEqual(['saved', null]);
  expect(await save.submit('b')).toBe(null);
  expect(await save.submit('b', 'new')).toBe('saved');
  expect(save.operations()).toEqual(['op1', 'op2']);
});
