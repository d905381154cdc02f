import { afterEach, expect, test, vi } from 'vitest';
import type { MachineGrant } from '@/model/machine/machineGrant';
import { sortGrants } from './grantRules';
import { createMachineSharing, type MachineSharingCalls } from './machineSharing';

const NOW = Date.parse('2026-05-01T00:00:00.000Z');
const invite = { grantId: 'a', inviteUrl: 'https://app.example/i', expiresAt: null };
const grant = (id: string, fields: Partial<MachineGrant> = {}) =>
  ({ id, redeemed: false, expiresAt: null, revokedAt: null, ...fields }) as MachineGrant;
const ids = (grants: MachineGrant[]) => grants.map(({ id }) => id);

async function open() {
  const calls = {
    listGrants: vi.fn(async () => [grant('a'), grant('b')]),
    createGrant: vi.fn<MachineSharingCalls['createGrant']>(async () => invite),
    revokeGrant: vi.fn(async () => {}),
    reloadMachines: vi.fn(async () => {}),
    onRevokeFailed: vi.fn(),
    onInviteFailed: vi.fn(),
  };
  const sharing = createMachineSharing('m1', { ...calls, isCurrent: () => true });
  await sharing.start();
  return { ...sharing, ...calls };
}

afterEach(() => void vi.useRealTimers());

test('revoked and expired grants are not listed', () => {
  const [past, future] = ['2026-05-01T00:00:00.000Z', '2026-05-01T00:00:00.001Z'];
  const grants = [true, false].flatMap((redeemed) => [
    grant('lasting', { redeemed }),
    grant('over', { redeemed, expiresAt: past }),
    grant('revoked', { redeemed, revokedAt: past }),
    grant(redeemed ? 'used' : 'waiting', { redeemed, expiresAt: future }),
  ]);
  const { people, pending } = sortGrants(grants, NOW);
  expect(ids(people)).toEqual(['lasting', 'used']);
  expect(ids(pending)).toEqual(['lasting', 'waiting']);
});

test.each([
  [undefined, '2026-05-08T00:00:00.000Z'],
  ['1d', '2026-05-02T00:00:00.000Z'],
  ['30d', '2026-05-31T00:00:00.000Z'],
  ['forever', undefined],
] as const)('an invitation for %s is created once and expires at %s', async (expiry, expiresAt) => {
  vi.setSystemTime(NOW);
  const sharing = await open();
  if (expiry) sharing.chooseExpiry(expiry);
  await Promise.all([sharing.createInvite(), sharing.createInvite()]);
  expect(sharing.createGrant.mock.calls).toEqual([['m1', expiresAt]]);
  expect(sharing.getState()).toMatchObject({ invite, creating: false, createFailure: null });
  expect(sharing.listGrants).toHaveBeenCalledTimes(2);
  sharing.openInviting();
  expect(sharing.getState().invite).toBeNull();
});

test('after an invitation was shown, the list contains the person who has accepted it meanwhile', async () => {
  const sharing = await open();
  await sharing.createInvite();
  const accepted = [grant('a', { redeemed: true })];
  sharing.listGrants.mockResolvedValue(accepted);
  sharing.closeInviting();
  await vi.waitFor(() => expect(sharing.getState()).toMatchObject({ grants: accepted }));
});

test('if an invitation or the list fails, the reason is shown and the loaded grants stay', async () => {
  const sharing = await open();
  sharing.createGrant.mockRejectedValue(new Error('{"error":"Too many"}'));
  sharing.openInviting();
  await sharing.createInvite();
  expect(sharing.getState()).toMatchObject({ creating: false, createFailure: 'Too many' });
  expect(sharing.onInviteFailed).not.toHaveBeenCalled();
  const creating = sharing.createInvite();
  sharing.closeInviting();
  await creating;
  expect(sharing.onInviteFailed.mock.calls).toEqual([['生成邀请码失败（Too many）']]);
  sharing.listGrants.mockRejectedValue(new Error('Busy now'));
  await sharing.refresh();
  sharing.openInviting();
  expect(sharing.getState()).toMatchObject({
    loadFailure: 'Busy now',
    createFailure: null,
  });
  expect(ids(sharing.getState().grants)).toEqual(['a', 'b']);
});

test('a new invitation is shown even if the lists fail afterwards', async () => {
  const sharing = await open();
  sharing.listGrants.mockRejectedValue(new Error('offline'));
  sharing.reloadMachines.mockRejectedValue(new Error('offline'));
  await sharing.createInvite();
  expect(sharing.getState()).toMatchObject({
    invite,
    creating: false,
    loadFailure: expect.any(String),
  });
});

test('only a failed revocation shows an error, and a list from before a revocation doesn’t bring the grant back', async () => {
  const sharing = await open();
  await sharing.createInvite();
  sharing.revokeGrant.mockRejectedValueOnce(new Error('Busy'));
  await sharing.revoke('a');
  expect(ids(sharing.getState().grants)).toEqual(['a', 'b']);

  let answer = (_grants: MachineGrant[]) => {};
  sharing.listGrants.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  sharing.reloadMachines.mockRejectedValue(new Error('offline'));
  const loading = sharing.load();
  await Promise.all([sharing.revoke('a'), sharing.revoke('a')]);
  answer([grant('a'), grant('b')]);
  await loading;
  expect(sharing.getState()).toMatchObject({
    grants: [{ id: 'b' }],
    invite: null,
    revokingIds: [],
  });
  expect(sharing.revokeGrant).toHaveBeenCalledTimes(2);
  expect(sharing.onRevokeFailed.mock.calls).toEqual([['Busy']]);
});
