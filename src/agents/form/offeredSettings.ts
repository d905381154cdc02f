import { agentInfoSupportsExecutionMode } from '@/model/agent/agentAvailability';
import type { AgentFormState } from './agentForm';
import { chosenRuntime } from './formChoices';

/** What the form offers beside its fields. A new agent always works by itself and with full access. */
export function offeredSettings({ values, around, stored }: AgentFormState) {
  const runtime = chosenRuntime(values, around);
  return {
    /** Undefined while the machine does not offer the one that is set. */
    runtime,
    sessionMode: stored?.sessionMode === 'manager',
    permissions: stored?.permissionPolicy.executionMode === 'restricted',
    restrictedMode: !!runtime && agentInfoSupportsExecutionMode(runtime, 'restricted'),
  };
}
