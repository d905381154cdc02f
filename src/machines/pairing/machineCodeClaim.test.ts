import { expect, test, vi } from 'vitest';
import { readInvitationCode, readMachineCode } from '@/machines/pairing/machineCode';
import { createMachineCodeClaim, type MachineCodeCalls } from '@/machines/pairing/machineCodeClaim';
import type { Machine } from '@/model/machine/machine';
import { WEB_APP_URL } from '@/service/settings';

const CODE = 'vt-abcd-efgh-ijkl';
const TOKEN = 't'.repeat(43);
const studio = { id: 'studio' } as Machine;

function formWith(input: string, options: Partial<MachineCodeCalls> = {}) {
  const calls = {
    claimPair: vi.fn<MachineCodeCalls['claimPair']>(async () => ({ machineId: studio.id })),
    reloadMachines: vi.fn(async () => [studio]),
    openInvitation: vi.fn(),
    onConfirmed: vi.fn(),
    isCurrent: vi.fn(() => true),
  };
  const form = createMachineCodeClaim({ read: readMachineCode, ...calls, ...options });
  form.setInput(input);
  return { ...form, ...calls };
}

test.each([
  [` ${CODE}\n`, CODE],
  [`\u3000pair: ${CODE}`, CODE],
  ['ｖｔ－ａｂｃｄ－ｅｆｇｈ－ｉｊｋｌ', CODE],
  ['auth-a_B-9', 'auth-a_B-9'],
])('%j is claimed once, however often it is submitted', async (input, token) => {
  const form = formWith(input);
  await Promise.all([form.submit(), form.submit()]);
  await form.submit();
  expect(form.claimPair.mock.calls).toEqual([[token]]);
  expect(form.onConfirmed.mock.calls).toEqual([[{ machineId: 'studio' }]]);
});

test.each([
  ['vt-ABCD-efgh-ijkl', 'machine_code_failed', readMachineCode],
  ['vt-abcd-efgh-ijklm', 'machine_code_failed', readMachineCode],
  ['auth-', 'machine_code_failed', readMachineCode],
  ['pair:  ', 'machine_code_failed', readMachineCode],
  ['qr:abc', 'setup_authorization_code', readMachineCode],
  [`room-access:r1:${TOKEN}`, 'setup_authorization_code', readInvitationCode],
  [CODE, 'setup_invite_invalid', readInvitationCode],
  ['hello', 'setup_invite_invalid', readInvitationCode],
])('%j is refused with %s, and nothing is sent', async (input, error, read) => {
  const form = formWith(input, { read });
  await form.submit();
  expect(form.getState()).toMatchObject({ input, error });
  expect(form.claimPair).not.toHaveBeenCalled();
  form.setInput(`${input}x`);
  expect(form.getState().error).toBeNull();
});

test.each([
  [`${WEB_APP_URL}/machine-invites/${TOKEN}`, { kind: 'share', token: TOKEN }],
  [`我邀请你使用“Mac”：${WEB_APP_URL}/machine-invites/${TOKEN}。`, { kind: 'share', token: TOKEN }],
  [`${WEB_APP_URL}/spaces/r1`, { kind: 'room', roomId: 'r1' }],
])('%s opens the invitation', async (input, link) => {
  const form = formWith(input, { read: readInvitationCode });
  await form.submit();
  expect(form.openInvitation.mock.calls).toMatchObject([[link]]);
});

test.each([
  [401, 'pair_auth_expired'],
  [404, 'machine_code_failed'],
])('a claim that is refused with %i shows %s and can be repeated', async (status, error) => {
  const form = formWith(CODE);
  form.claimPair.mockRejectedValueOnce({ status });
  await form.submit();
  expect(form.getState()).toMatchObject({ input: CODE, claiming: false, error });

  form.reloadMachines.mockRejectedValue(new Error('offline'));
  await form.submit();
  expect(form.getState().error).toBeNull();
  expect(form.onConfirmed).toHaveBeenCalledOnce();
});

test.each([
  ['screen', 1],
  ['account', 0],
])(
  'a claim opens nothing if the person has left the %s before the answer; the list is loaded %i times',
  async (gone, loads) => {
    const form = formWith(CODE);
    const submitted = form.submit();
    if (gone === 'screen') form.stop();
    else form.isCurrent.mockReturnValue(false);
    await submitted;
    expect(form.reloadMachines).toHaveBeenCalledTimes(loads);
    expect(form.onConfirmed).not.toHaveBeenCalled();
  },
);

test('with `waitsForList`, only the list is requested again after a claim', async () => {
  const form = formWith(CODE, { waitsForList: true });
  form.reloadMachines.mockRejectedValueOnce(new Error('offline'));
  await form.readMachines();
  expect(form.getState().error).toBe('setup_refresh_failed');

  form.reloadMachines.mockResolvedValueOnce([]);
  await form.submit();
  await form.submit();
  expect(form.getState()).toMatchObject({ error: 'setup_claim_refresh_failed', confirmed: false });

  await form.readMachines();
  expect(form.getState()).toMatchObject({ error: null, confirmed: true, machines: [studio] });
  expect(form.claimPair).toHaveBeenCalledOnce();
});
