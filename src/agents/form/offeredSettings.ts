import { agentInfoSupportsExecutionMode } from '@/model/agent/agentAvailability';
import type { AgentFormState } from './agentForm';
import { chosenRuntime } from './formChoices';

/**
 * The optional settings that the form shows. A new agent always has the standard session mode and
 * full access, so these settings show only for stored agents with other values.
 */
export function offeredSettings({ values, available, stored }: AgentFormState) {
  const runtime = chosenRuntime(values, available);
  return {
    /** Undefined if the machine does not offer the selected runtime. */
    runtime,
    sessionMode: stored?.sessionMode === 'manager',
    permissions: stored?.permissionPolicy.executionMode === 'restricted',
    restrictedMode: !!runtime && agentInfoSupportsExecutionMode(runtime, 'restricted'),
  };
}
