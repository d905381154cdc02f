import { expect, test } from 'vitest';
import { agentValidationMessageKey } from './saveMessages';

test.each([
  [new Error('agent_validation_workdir_not_found: /srv'), 'agents_validation_workdir_not_found'],
  ['Unknown Method', 'agents_validation_upgrade_required'],
  ['agent.workspace.validate: agent_validation_start_failed', 'agents_validation_upgrade_required'],
  [
    'agent_validation_response_failed, agent_validation_cleanup_failed',
    'agents_validation_cleanup_failed',
  ],
  ['agent_validation_network_failed: timed out', 'agents_validation_network_failed'],
  [new Error('Not connected'), 'agents_validation_machine_unreachable'],
  [new Error('Request 7 timed out'), 'agents_validation_machine_unreachable'],
  [new Error('machine_offline'), 'agents_validation_machine_unreachable'],
  [new Error('Relay unavailable: offline'), 'agents_save_failed'],
  ['agent_validation_failed', 'agents_save_failed'],
  [null, 'agents_save_failed'],
])('%s is shown as %s', (failure, key) => {
  expect(agentValidationMessageKey(failure, 'agents_save_failed')).toBe(key);
});
