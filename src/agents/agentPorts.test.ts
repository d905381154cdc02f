import { expect, onTestFinished, test, vi } from 'vitest';
import { accountRuntime } from '@/sync/account/accountRuntime';
import { accountAgentPorts } from './agentPorts';
import { toAgentWorkspaceDraft } from './form/agentDraft';
import { anAgent } from './testing/agentFixtures';

test('a machine gets 70 s to test a draft, and a draft without a machine is not sent', async () => {
  const request = vi.spyOn(accountRuntime, 'requestMachine');
  onTestFinished(() => request.mockRestore());
  request.mockResolvedValue({ type: 'res', id: '1', ok: false });
  const { validate } = accountAgentPorts('me');
  const draft = toAgentWorkspaceDraft(anAgent('a'));
  await expect(validate({ ...draft, machineId: '' })).rejects.toThrow('invalid_configuration');
  await expect(validate(draft)).rejects.toThrow('agent_validation_failed');
  expect(request).toHaveBeenCalledExactlyOnceWith('X', 'agent.workspace.validate', draft, {
    connectTimeoutMs: 10_000,
    responseTimeoutMs: 70_000,
    repeatable: true,
  });
});
