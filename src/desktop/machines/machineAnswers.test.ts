/*
 * Checks what the desktop's clients make of the host's answers: complete ones are passed on, and
 * incomplete ones are rejected as invalid. `hostAnswers` replaces the host's global object, so the
 * real clients run against a prepared value. The last test needs no host and covers the choice of
 * agents that can be installed.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { fetchDesktopCliVersion } from '@/machines/cliVersion';
import { desktopMachinePort } from './desktopMachinePort';
import { desktopMachineSharingClient } from './sharing/desktopMachineSharingClient';
import { listAgentCatalog, selectInstallableAgents } from './tools/agentCatalog';

const machine = { id: 'm1', name: 'Studio', os: 'macOS', agentList: [] };
const grant = {
  id: 'g1',
  granteeId: null,
  granteeName: null,
  permission: 'use',
  expiresAt: null,
  revokedAt: null,
  createdAt: '2026-05-01T00:00:00.000Z',
  redeemed: false,
};
const invite = { grantId: 'g1', inviteUrl: 'https://x/i', expiresAt: null };
/**
 * Lacks the key altogether, whereas `grant` has it with null. The cases below accept null but not
 * a missing key.
 */
const { granteeName: _, ...nameless } = grant;

/**
 * Gives the same value for account requests and for the latest release, so one table can cover
 * both. The returned mock records the account requests only.
 */
function hostAnswers(value: unknown) {
  const execute = vi.fn(async () => ({ ok: true, value }));
  const getLatestCliVersion = async () => ({ ok: true, value });
  vi.stubGlobal('vantorelDesktop', { account: { execute }, app: { getLatestCliVersion } });
  return execute;
}

// Takes the replaced global away again, so that no test sees the host of the one before.
afterEach(() => void vi.unstubAllGlobals());

// An expected null means that the answer must be rejected. One incomplete machine is enough to
// reject the whole list, and a bare array is refused because the list has to be under `machines`.
test.each([
  ['machines', desktopMachinePort.listMachines, { machines: [machine] }, [machine]],
  ['machines', desktopMachinePort.listMachines, { machines: [machine, { id: 'm2' }] }, null],
  ['machines', desktopMachinePort.listMachines, [machine], null],
  ['a claim', () => desktopMachinePort.claimPair('vt-'), { machine }, machine],
  ['a claim', () => desktopMachinePort.claimPair('vt-'), {}, null],
  ['grants', () => desktopMachineSharingClient.listGrants('m1'), { grants: [grant] }, [grant]],
  ['grants', () => desktopMachineSharingClient.listGrants('m1'), { grants: [nameless] }, null],
  ['an invitation', () => desktopMachineSharingClient.createGrant('m1'), invite, invite],
  ['an invitation', () => desktopMachineSharingClient.createGrant('m1'), { grantId: 'g' }, null],
  ['a release', fetchDesktopCliVersion, { version: '2.1.0-beta.1' }, '2.1.0-beta.1'],
  ['a release', fetchDesktopCliVersion, { version: '2.1' }, null],
  ['a catalog', listAgentCatalog, { agents: [{ id: 'a', name: '' }] }, null],
])(
  'an answer with %s is accepted only if it is complete (%#)',
  async (_name, ask, answer, expected) => {
    hostAnswers(answer);
    if (expected === null) await expect(ask()).rejects.toThrow(/invalid/);
    else expect(await ask()).toMatchObject(expected as object);
  },
);

test('an invitation that never expires is sent without an expiry', async () => {
  const execute = hostAnswers(invite);
  await desktopMachineSharingClient.createGrant('m1');
  // Fails if the input also carried `expiresAt: null`, since null is not the same as an absent
  // field.
  expect(execute).toHaveBeenCalledWith(expect.objectContaining({ input: { machineId: 'm1' } }));
});

test('an agent can be installed if it runs on the machine and is not installed yet', () => {
  // `codex` is on the machine already, so it is missing from the expected keys, as is `claude`.
  const windows = { os: 'Windows', agentList: ['claude', 'codex', 'acp:here'] };
  // Just `any` is expected from here, as its empty list of platforms sets no limit. `here` is on
  // the machine as `acp:here`, `mac` names a different platform, `opencode` is offered as a
  // built-in agent, and `twin` has the name of an installed one, apart from the spaces.
  const catalog = [
    { id: 'here', name: 'Here' },
    { id: 'mac', name: 'Mac', platforms: ['darwin-arm64'] },
    { id: 'opencode', name: 'OpenCode ACP' },
    { id: 'twin', name: ' claude ' },
    { id: 'any', name: 'Any', platforms: [] },
  ];
  const keys = selectInstallableAgents(windows, [{ type: 'claude' }], catalog).map(
    ({ key }) => key,
  );
  expect(keys).toEqual([
    'builtin:workbuddy',
    'builtin:cursor',
    'builtin:opencode',
    'builtin:pi-coding-agent',
    'catalog:any',
  ]);
});
