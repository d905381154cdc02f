import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { extractMachineInvitation } from '@/service/scanPayload';
import { useAuthStore } from '@/service/sign-in/authStore';
import { machineAccountClient } from '@/sync/account/clients/machineAccountClient';
import type { Fault } from '../../../local-service/faults';
import { HOME, type LocalService, startLocalService } from '../../../local-service/server';
import {
  createMachineInvitation,
  inviteErrorKey,
  type MachineInvitationState,
} from './machineInvitation';

let service: LocalService;
let token: string;
vi.mock('@/service/http/serverAddress', () => ({ getServerUrl: () => service.url }));

const BEN = '+8613900000000';
const PREVIEW = 'GET /machines/grants/*';
const preview = { ownerName: '林晓', machineName: 'MacBook Pro', expiresAt: null };
const UNCONFIRMED = { step: 'unconfirmed', preview } as const;
const REDEEM = 'POST /machines/grants/redeem';

async function signIn(phone?: string) {
  const { token, refreshToken, user } = service.control.signIn(phone);
  await useAuthStore.getState().login(token, refreshToken, user);
}

async function open() {
  const ways = { signIn: vi.fn(), openMachine: vi.fn() };
  const invitation = createMachineInvitation(token, {
    ...machineAccountClient,
    ...ways,
    isSignedIn: useAuthStore.getState().isAuthenticated,
    reloadMachines: async () => {},
  });
  await invitation.start();
  return { ...invitation, ...ways };
}

beforeEach(async () => {
  service = await startLocalService();
  await signIn();
  const { inviteUrl } = await machineAccountClient.createGrant(HOME.machineId);
  token = extractMachineInvitation(inviteUrl)?.token ?? '';
});
afterEach(() => service.close());

test.each([
  ['cancelled and expired', 'machine_invite_cancelled'],
  ['used and expired', 'machine_invite_expired'],
  ['refused', 'machine_invite_used'],
  ['Failed to fetch', 'machine_invite_unavailable'],
])('the refusal "%s" is shown as %s', (text, key) => {
  expect(inviteErrorKey(new Error(text))).toBe(key);
});

test('a signed-out visitor who accepts gets to the sign-in, whether a preview was shown or not', async () => {
  await useAuthStore.getState().logout();
  expect((await open()).getState()).toEqual({ step: 'offered', preview });

  service.control.next(PREVIEW, { type: 'refuse', status: 401 });
  const invitation = await open();
  expect(invitation.getState()).toEqual({ step: 'offered', preview: null });
  await invitation.accept();
  expect(invitation.signIn).toHaveBeenCalledOnce();
  expect(service.control.requests(REDEEM)).toEqual([]);
});

test('an invitation is accepted once, and its machine opens even if the list of machines fails', async () => {
  await signIn(BEN);
  const invitation = await open();
  service.control.next('GET /machines', { type: 'refuse' });
  await Promise.all([invitation.accept(), invitation.accept()]);
  expect(invitation.openMachine.mock.calls).toEqual([[HOME.machineId]]);
  expect(service.control.requests(REDEEM)).toHaveLength(1);
  expect((await open()).getState()).toEqual({ step: 'failed', error: 'machine_invite_used' });
});

test('the machine does not open after the visitor has left the screen', async () => {
  await signIn(BEN);
  const invitation = await open();
  const accepting = invitation.accept();
  invitation.stop();
  await accepting;
  expect(invitation.openMachine).not.toHaveBeenCalled();
});

test('an invitation to the account’s own machine is refused', async () => {
  const invitation = await open();
  await invitation.accept();
  expect(invitation.getState()).toEqual({ step: 'failed', error: 'machine_invite_own' });
});

test('an invitation can be loaded again if the service did not answer', async () => {
  await signIn(BEN);
  service.control.next(PREVIEW, { type: 'refuse', status: 503 });
  const invitation = await open();
  expect(invitation.getState()).toEqual({ step: 'unanswered' });
  await invitation.start();
  expect(invitation.getState().step).toBe('offered');
});

test('if the answer to an acceptance is lost and the machines can’t be listed, the person can accept once more', async () => {
  await signIn(BEN);
  const invitation = await open();
  service.control.next(REDEEM, { type: 'alter', answer: { machineId: 7 } });
  service.control.next('GET /machines', { type: 'refuse', status: 403 });
  await invitation.accept();
  expect(invitation.getState().step).toBe('unconfirmed');
  await invitation.accept();
  expect(invitation.openMachine.mock.calls).toEqual([[HOME.machineId]]);
});

async function openAgain(machineId: string) {
  await signIn(BEN);
  await (await open()).accept();
  await signIn();
  service.control.addMachine(HOME.userId, { id: 'second', name: 'MacBook Pro' });
  const { inviteUrl } = await machineAccountClient.createGrant(machineId);
  token = extractMachineInvitation(inviteUrl)?.token ?? '';
  await signIn(BEN);
  return open();
}

test.each<[string, Fault, MachineInvitationState]>([
  ['works, and its answer is lost', { type: 'loseAnswer', status: 500 }, UNCONFIRMED],
  ['fails at the service', { type: 'refuse', status: 500 }, UNCONFIRMED],
  [
    'is refused as used',
    { type: 'refuse', status: 409, error: 'machine_invite_used' },
    UNCONFIRMED,
  ],
  [
    'is refused as expired',
    { type: 'refuse', status: 410, error: 'machine_invite_expired' },
    { step: 'failed', error: 'machine_invite_expired' },
  ],
])(
  'if the acceptance of a renewed invitation %s, the machine that was shared before does not open',
  async (_, fault, state) => {
    const invitation = await openAgain(HOME.machineId);
    service.control.next(REDEEM, fault);
    await invitation.accept();
    expect(invitation.getState()).toEqual(state);
    expect(invitation.openMachine).not.toHaveBeenCalled();
  },
);

test.each<[Fault['type'], string[][]]>([
  ['loseAnswer', [['second']]],
  ['refuse', []],
])(
  'among two machines of the same name, only the newly shared one opens after a request that ended with "%s"',
  async (type, opened) => {
    const invitation = await openAgain('second');
    service.control.next(REDEEM, { type, status: 500 } as Fault);
    await invitation.accept();
    expect(invitation.openMachine.mock.calls).toEqual(opened);
  },
);
