import { describe, expect, it } from 'vitest';
import {
  DEFAULT_NATIVE_FULL_MANAGED_AGENT_PERMISSION_POLICY as FULL,
  DEFAULT_RESTRICTED_MANAGED_AGENT_PERMISSION_POLICY as RESTRICTED,
  resolveManagedAgentPermissionPolicy,
} from '@/model/agent/permissionPolicy';

describe('resolveManagedAgentPermissionPolicy', () => {
  it('completes a restricted policy without adding rights', () => {
    const stored = {
      executionMode: 'restricted',
      externalCapabilities: { mcp: true, browser: 'yes' },
    };
    expect(resolveManagedAgentPermissionPolicy(stored)).toEqual({
      ...RESTRICTED,
      externalCapabilities: { ...RESTRICTED.externalCapabilities, mcp: true },
    });
  });

  it.each([undefined, null, 'full', {}, { executionMode: 'other' }])(
    'gives %j the policy of agents that were stored without one',
    (stored) => {
      expect(resolveManagedAgentPermissionPolicy(stored, 'legacy')).toEqual(FULL);
      expect(resolveManagedAgentPermissionPolicy(stored)).toEqual(FULL);
    },
  );

  it('gives each caller a copy, and equal policies the same JSON text', () => {
    const { version, ...rest } = resolveManagedAgentPermissionPolicy(null);
    const reordered = resolveManagedAgentPermissionPolicy({ ...rest, version });
    expect(JSON.stringify(reordered)).toBe(JSON.stringify(FULL));
    reordered.externalCapabilities.mcp = false;
    expect(FULL.externalCapabilities.mcp).toBe(true);
  });
});
