import { createHash } from 'node:crypto';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { AgentWorkspaceDraft } from '@/model/agent/agent';
import { resolveManagedAgentPermissionPolicy } from '@/model/agent/permissionPolicy';
import { isUnconfirmed } from '@/model/failure/unconfirmedChange';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { setRoomListSnapshot } from '@/model/stores/roomListSnapshot';
import { confirmRoomAccess } from '@/service/sign-in/approvals';
import { useAuthStore } from '@/service/sign-in/authStore';
import {
  agentAccountClient as agents,
  isAgentAccountNotFound,
} from '@/sync/account/clients/agentAccountClient';
import {
  isMachineAccountUnauthorized,
  machineAccountClient as machines,
} from '@/sync/account/clients/machineAccountClient';
import { profileAccountClient as profile } from '@/sync/account/clients/profileAccountClient';
import { projectAccountClient as projects } from '@/sync/account/clients/projectAccountClient';
import {
  isRoomAccountForbidden,
  isRoomAccountNotFound,
  roomAccountClient as rooms,
} from '@/sync/account/clients/roomAccountClient';
import { sessionAccountClient as sessions } from '@/sync/account/clients/sessionAccountClient';
import { HOME, type LocalService, startLocalService } from '../../../../local-service/server';

let service: LocalService;
let control: LocalService['control'];
vi.mock('@/service/http/serverAddress', () => ({ getServerUrl: () => service.url }));

const BEN = '+8613900000000';
/** Has characters that must be encoded in an address. */
const ODD_ID = 'a/b?c#d';
const picture = new Uint8Array([0xff, 0xd8, 0xff]);

async function signIn(phone?: string) {
  const { token, refreshToken, user } = control.signIn(phone);
  await useAuthStore.getState().login(token, refreshToken, user);
}
const unused = () => expect.fail('Nothing has to be looked for');
const failureOf = (call: Promise<unknown>) =>
  call.then(
    () => expect.fail('the call succeeded'),
    (error: unknown) => error,
  );
const lastRequest = () => control.requests().at(-1);
const download = async (url: string) =>
  new Uint8Array(await (await fetch(new URL(url, service.url))).arrayBuffer());

beforeEach(async () => {
  service = await startLocalService();
  control = service.control;
  control.addAccount(BEN, { id: 'ben', name: 'Ben' });
  await signIn();
});
afterEach(() => service.close());

test('if the answer is lost, a created or changed project is found in the list of the service', async () => {
  const place = { machineId: HOME.machineId, workDir: '/app' };
  control.next('POST /projects', { type: 'loseAnswer' });
  const { id } = await machines.createProject(place.machineId, place.workDir);
  const defaults = { defaultAgentType: 'codex', defaultModelId: null };
  const change = `PATCH /projects/${id}/defaults`;
  control.next(change, { type: 'refuse', status: 500 });
  await expect(projects.updateDefaults(id, defaults)).rejects.toThrow();
  control.next(change, { type: 'loseAnswer' });
  expect(await projects.updateDefaults(id, defaults)).toMatchObject({ id, ...place, ...defaults });
});

test('a session is created in a project, changed and deleted', async () => {
  const place = { machineId: HOME.machineId, workDir: '/app' };
  expect(await machines.createProject(place.machineId, place.workDir)).toMatchObject(place);
  const { id } = await sessions.createSession({ ...place, agentType: 'codex', modelId: null });
  await sessions.updateSession(id, { title: 'Plan' });
  await sessions.updateSession(id, { modelId: 'large', modelSource: 'session' });
  expect(await sessions.getSession(id)).toMatchObject({ title: 'Plan', modelId: 'large' });

  control.next('DELETE /sessions/*', { type: 'loseAnswer' });
  await machines.deleteSession(id);
  const [deletion] = control.requests('DELETE /sessions/*');
  expect(deletion?.body).toEqual({ nativeCleanupPolicy: 'none' });
  expect(control.session(id)?.deletedAt).toBeTruthy();
});

describe('machines', () => {
  test('a machine is paired, renamed and removed', async () => {
    control.addUnpairedMachine('vt-aaaa-bbbb-cccc', { id: ODD_ID });
    control.next('POST /machines/pair/claim', { type: 'alter', answer: { machineId: 'other' } });
    expect(await machines.claimPair('vt-aaaa-bbbb-cccc')).toEqual({ machineId: ODD_ID });
    await machines.updateMachine(ODD_ID, 'Studio');
    expect((await machines.listMachines())[1]).toMatchObject({ id: ODD_ID, name: 'Studio' });
    await machines.removeMachine(ODD_ID);
    // If the answer is lost, the removal is repeated. So removing a machine that is gone must succeed.
    await machines.removeMachine(ODD_ID);
    expect(await machines.listMachines()).toMatchObject([{ id: HOME.machineId }]);
    expect(await machines.listAgentCatalog()).toBeInstanceOf(Array);
  });

  test('a refused pairing code stays refused, whatever computers the account has got otherwise', async () => {
    const claim = () => failureOf(machines.claimPair('vt-none'));
    // The app has not read the list again since another device has paired a computer.
    useMachinesStore.setState({ machines: [], remoteResolved: true });
    expect(await claim()).toMatchObject({ status: 404 });
    control.addMachine(HOME.userId, { id: 'new' });
    expect(await claim()).toMatchObject({ status: 404 });
    await signIn(BEN);
    control.addMachine('ben', { id: 'bens' });
    expect(await claim()).toMatchObject({ status: 404 });
  });

  test('if it is unknown whether a pairing code has worked, its next attempt finds its computer', async () => {
    control.addUnpairedMachine('vt-a', { id: 'a' });
    control.addUnpairedMachine('vt-b', { id: 'b' });
    const claimUnknown = async (code: string) => {
      control.next('GET /machines', { type: 'alter', answer: {} });
      control.next('GET /machines', { type: 'refuse', status: 403 });
      control.next('POST /machines/pair/claim', { type: 'loseAnswer' });
      expect(isUnconfirmed(await failureOf(machines.claimPair(code)))).toBe(true);
    };
    await claimUnknown('vt-none');
    await claimUnknown('vt-a');
    expect(await machines.claimPair('vt-b')).toEqual({ machineId: 'b' });
    expect(await machines.claimPair('vt-a')).toEqual({ machineId: 'a' });
    expect(await failureOf(machines.claimPair('vt-none'))).toMatchObject({ status: 404 });
    expect(await failureOf(machines.claimPair('vt-a'))).toMatchObject({ status: 404 });

    await claimUnknown('vt-none');
    await signIn(BEN);
    control.addMachine('ben', { id: 'bens' });
    expect(await failureOf(machines.claimPair('vt-none'))).toMatchObject({ status: 404 });
  });

  test('a wrong pairing code does not look like an expired sign-in', async () => {
    const claim = () => failureOf(machines.claimPair('vt-none'));
    expect(isMachineAccountUnauthorized(await claim())).toBe(false);
    control.expireAccessTokens();
    control.revokeRefreshTokens();
    expect(isMachineAccountUnauthorized(await claim())).toBe(true);
  });

  test('a machine is shared with another account, which accepts, and the sharing is revoked', async () => {
    const expiresAt = '2100-01-01T00:00:00.000Z';
    expect(await machines.createGrant(HOME.machineId, expiresAt)).toMatchObject({ expiresAt });
    const { grantId, inviteUrl } = await machines.createGrant(HOME.machineId);
    expect(control.requests('POST *').at(-1)?.body).toEqual({});
    const token = inviteUrl.split('/').at(-1) ?? '';

    await signIn(BEN);
    expect(await machines.previewGrant(token)).toMatchObject({ machineName: 'MacBook Pro' });
    expect(await machines.redeemGrant(token, unused)).toBe(HOME.machineId);
    await signIn();
    expect(await machines.listGrants(HOME.machineId)).toContainEqual(
      expect.objectContaining({ id: grantId, granteeName: 'Ben', redeemed: true }),
    );
    await machines.revokeGrant(HOME.machineId, grantId);
    await signIn(BEN);
    expect(await machines.listMachines()).toEqual([]);
  });
});

test('a profile gets a name and a picture, loses a device, and is deleted', async () => {
  expect(await profile.updateProfile('Ada')).toMatchObject({ name: 'Ada' });
  const avatar = await profile.setAvatar(picture, 'image/jpeg');
  expect(await download(avatar.smallUrl)).toEqual(picture);
  // The picture that the service shows now is not the one that it has failed to store.
  control.next('PUT /auth/me/avatar', { type: 'refuse', status: 500 });
  await expect(profile.setAvatar(picture, 'image/jpeg')).rejects.toThrow();
  await profile.removeAvatar();
  expect(await profile.getProfile()).toMatchObject({ name: 'Ada', avatar: null });

  await signIn();
  const other = (await profile.listDevices()).find(({ current }) => !current);
  await profile.revokeDevice(other?.id ?? '');
  expect(await profile.listDevices()).toMatchObject([{ current: true }]);

  await profile.deleteAccount('op1');
  expect(lastRequest()?.body).toEqual({ operationId: 'op1' });
  expect(await failureOf(profile.getProfile())).toMatchObject({ status: 401 });
});

test('what another device has made before does not count as the result of a refused change', async () => {
  control.addRoom(HOME.userId, { id: 'other', name: 'Plans' });
  setRoomListSnapshot(HOME.userId, { rooms: [], pendingRequests: [] });
  control.next('POST /rooms', { type: 'refuse', status: 409 });
  expect(await failureOf(rooms.createRoom('Plans'))).toMatchObject({ status: 409 });

  await profile.setAvatar(picture, 'image/jpeg');
  expect(useAuthStore.getState().user?.avatar).toBeFalsy();
  control.next('PUT /auth/me/avatar', { type: 'refuse', status: 409 });
  expect(await failureOf(profile.setAvatar(picture, 'image/jpeg'))).toMatchObject({ status: 409 });
});

test.each([
  ['GET /rooms', 'POST /rooms', () => rooms.createRoom('Plans')],
  ['GET /auth/me', 'PUT /auth/me/avatar', () => profile.setAvatar(picture, 'image/jpeg')],
  ['GET /agents', 'POST /agents', () => agents.createAgent(scout)],
])(
  'if %s fails, %s is sent all the same, and only a lost answer leaves its result unknown',
  async (read, change, make) => {
    control.next(read, { type: 'refuse', status: 500 }, Number.POSITIVE_INFINITY);
    await make();
    control.next(change, { type: 'refuse', status: 409 });
    expect(await failureOf(make())).toMatchObject({ status: 409 });
    control.next(change, { type: 'loseAnswer' });
    expect(isUnconfirmed(await failureOf(make()))).toBe(true);
  },
);

test('a device that may be among the unreadable ones does not count as signed out', async () => {
  control.next('DELETE /auth/devices/*', { type: 'refuse', status: 409 });
  control.next('GET /auth/devices', { type: 'refuse', status: 200, text: '[{"id":null}]' });
  expect(await failureOf(profile.revokeDevice('other'))).toMatchObject({ status: 409 });
});

const scout: AgentWorkspaceDraft = {
  displayName: 'Scout',
  description: '',
  systemPrompt: 'Look around.',
  machineId: HOME.machineId,
  runtimeAdapter: 'codex',
  workDir: '/app',
  modelId: null,
  sessionMode: 'standard',
  managerConfig: null,
  permissionPolicy: resolveManagedAgentPermissionPolicy(undefined, 'legacy'),
};

test('an agent is made, changed, given a session and deleted', async () => {
  expect(await agents.configureAgentDraft('a scout', scout)).toEqual({ draft: scout });
  const { id } = await agents.createAgent(scout, []);
  await agents.updateAgent(id, { ...scout, displayName: 'Guide' });
  expect((await agents.updateAgent(id, { pinned: true })).pinnedAt).toBeTruthy();
  const avatar = await agents.setAgentAvatar(id, picture, 'image/jpeg');
  expect(await download(avatar?.mediumUrl ?? '')).toEqual(picture);
  await agents.removeAgentAvatar(id);
  expect(await agents.recoverAgent(id)).toMatchObject({ displayName: 'Guide', avatar: null });

  const session = await agents.createRoomSession(id, 'intent');
  expect((await agents.createRoomSession(id, 'intent')).id).toBe(session.id);
  expect(await agents.listAgents()).toMatchObject([{ id, sessions: [{ id: session.id }] }]);

  await agents.deleteAgent(id);
  expect(isAgentAccountNotFound(await failureOf(agents.getAgent(id)))).toBe(true);
});

test('changes of an agent succeed even if the answer is lost, and fail if they are refused', async () => {
  const { id } = await agents.createAgent(scout, []);
  const guide = { ...scout, displayName: 'Guide' };
  const setAvatar = () => agents.setAgentAvatar(id, picture, 'image/jpeg');
  const changes: [call: string, change: () => Promise<unknown>, answer: unknown][] = [
    ['PATCH /agents/*', () => agents.updateAgent(id, guide), expect.objectContaining(guide)],
    [
      'PATCH /agents/*',
      () => agents.updateAgent(id, { pinned: true }),
      expect.objectContaining({ pinnedAt: expect.any(String) }),
    ],
    ['PUT /agents/*/avatar', setAvatar, expect.objectContaining({ mediumUrl: expect.any(String) })],
    ['DELETE /agents/*/avatar', () => agents.removeAgentAvatar(id), undefined],
    ['DELETE /agents/*', () => agents.deleteAgent(id), undefined],
  ];
  for (const [call, change, answer] of changes) {
    control.next(call, { type: 'refuse', status: 409 });
    expect(await failureOf(change())).toMatchObject({ status: 409 });
    control.next(call, { type: 'loseAnswer' });
    control.clearRequests();
    expect(await change()).toEqual(answer);
    // After a lost answer the client checks only once whether the change was made.
    expect(control.requests().at(-2)?.name).toMatch(call.split(' ')[0] ?? '');
  }
  expect(isAgentAccountNotFound(await failureOf(agents.getAgent(id)))).toBe(true);
});

describe('rooms', () => {
  const id = ODD_ID;
  const send = (text: string, attachmentIds: string[] = []) =>
    rooms.sendMessage(id, { clientMessageId: text, text, attachmentIds, mentionMembershipIds: [] });
  beforeEach(() => void control.addRoom(HOME.userId, { id, name: 'Plans' }));

  test('a room can be created only by somebody with a name', async () => {
    control.addAccount('+8613700000000', { name: '' });
    await signIn('+8613700000000');
    await expect(rooms.createRoom('Mine')).rejects.toThrow('profile_name_required');
    await rooms.updateCurrentUserName('Cy');
    const room = { name: 'Mine', visibility: 'private', joinPolicy: 'open' };
    expect(await rooms.createRoom('Mine')).toMatchObject(room);
  });

  test('a room is changed, refuses access, and is dissolved', async () => {
    expect(await rooms.updateRoom(id, { name: 'Done' })).toMatchObject({ name: 'Done' });
    const pinnedAt = await rooms.updatePreference(id, true);
    expect(await rooms.listRooms()).toMatchObject([{ name: 'Done', pinnedAt }]);
    const onlyTheChange = { muteRegularNotifications: undefined };
    control.next('PATCH /rooms/*/preferences', { type: 'alter', answer: onlyTheChange });
    expect(
      await rooms.updateNotificationPreferences(id, { muteMentionNotifications: true }),
    ).toEqual({ muteRegularNotifications: false, muteMentionNotifications: true });
    const { version } = await rooms.getInviteLink(id);
    expect((await rooms.resetInviteLink(id)).version).toBe(version + 1);

    control.forbidRoom(id);
    expect(isRoomAccountForbidden(await failureOf(rooms.getRoom(id)))).toBe(true);
    control.forbidRoom(id, false);
    await rooms.deleteRoom(id);
    expect((await rooms.getRoom(id)).room.status).toBe('archived');
    const gone = await failureOf(rooms.getRoom('unknown'));
    expect([isRoomAccountNotFound(gone), isRoomAccountForbidden(gone)]).toEqual([true, false]);
  });

  test("a refusal is recognised by its code too, which is all that the desktop's errors have", () => {
    const errors = [{ code: 'FORBIDDEN' }, { code: 'NOT_FOUND' }, 'FORBIDDEN', null];
    expect(errors.map(isRoomAccountForbidden)).toEqual([true, false, false, false]);
  });

  test('messages are sent, fetched in pages, marked as read and deleted', async () => {
    for (const text of ['one', 'two', 'three']) await send(text);
    const page = await rooms.listMessages(id, { limit: 1, after: '1' });
    expect(lastRequest()?.url).toBe('/rooms/a%2Fb%3Fc%23d/messages?after=1&limit=1');
    expect(page).toMatchObject({ messages: [{ text: 'two' }], hasMore: true });
    expect((await rooms.listMessages(id, { before: '2' })).messages).toHaveLength(1);

    await rooms.updateReadState(id, control.addRoomMessage(id, 'Cy', 'four').sequence);
    expect(await rooms.listRooms()).toMatchObject([{ lastReadSequence: '4', unreadCount: 0 }]);
    control.next('DELETE */record', { type: 'loseAnswer' });
    const deletion = { activeMembershipRetained: true, historyFromSequence: '5' };
    expect(await rooms.deleteRoomRecord(id, '4')).toEqual(deletion);
    expect((await rooms.listMessages(id)).messages).toEqual([]);
    expect(lastRequest()?.url).toMatch(/messages$/);
  });

  test('a file is uploaded, sent in a message and downloaded', async () => {
    const { attachment, upload } = await rooms.initializeAttachment(id, {
      clientUploadId: 'u1',
      name: 'a.jpg',
      mediaKind: 'image',
      mimeType: 'image/jpeg',
      byteSize: picture.length,
      sha256: createHash('sha256').update(picture).digest('hex'),
    });
    await fetch(upload.url, { method: upload.method, headers: upload.headers, body: picture });
    expect((await rooms.completeAttachment(id, attachment.id)).attachment.status).toBe('ready');
    expect((await send('look', [attachment.id])).attachments).toMatchObject([{ name: 'a.jpg' }]);
    const { downloadUrl } = await rooms.getAttachmentDownload(id, attachment.id);
    expect(await download(downloadUrl)).toEqual(picture);
  });

  test('people ask to join, cancel, are accepted, leave and are removed', async () => {
    const withdrawn = control.requestToJoinRoom(id, 'ben');
    await signIn(BEN);
    expect(await rooms.listMyJoinRequests()).toMatchObject([{ id: withdrawn, roomId: id }]);
    await rooms.cancelJoinRequest(id, withdrawn);

    async function admitBen() {
      await signIn();
      const request = control.requestToJoinRoom(id, 'ben', 'please');
      expect(await rooms.listPendingJoinRequests(id)).toMatchObject([{ message: 'please' }]);
      await rooms.reviewJoinRequest(id, request, 'approve');
      return (await rooms.listMembers(id)).find(({ ownerUserId }) => ownerUserId === 'ben');
    }
    const first = await admitBen();
    await signIn(BEN);
    expect((await rooms.getRoom(id)).membershipId).toBe(first?.id);
    await rooms.leaveRoom(id);

    await rooms.removeMember(id, (await admitBen())?.id ?? '');
    expect(await rooms.listMembers(id)).toMatchObject([{ ownerUserId: HOME.userId }]);
  });

  test('if the answer to the dissolution is lost, a room that is gone counts as dissolved', async () => {
    control.next('DELETE /rooms/*', { type: 'loseAnswer' });
    control.next('GET /rooms/*', { type: 'refuse', status: 404 });
    await rooms.deleteRoom(id);
  });

  test('the list of browsers has a guest’s browser, which can be signed out', async () => {
    await confirmRoomAccess(id, 'token');
    const [browser] = await rooms.listBrowserSessions(id);
    await rooms.revokeBrowserSession(id, browser?.id ?? '');
    expect(await rooms.listBrowserSessions(id)).toEqual([]);
  });

  const member = (name: string) =>
    control.roomMembers(id).find(({ displayAlias }) => displayAlias === name)?.id ?? '';
  const review = async (decision: 'approve' | 'reject') => {
    const request = control.requestToJoinRoom(id, 'ben');
    await rooms.listPendingJoinRequests(id);
    control.approveJoinRequests(id);
    await rooms.reviewJoinRequest(id, request, decision);
  };

  test.each<['done' | 'refused', string, () => Promise<unknown>]>([
    [
      'done',
      'removing a member who has left',
      async () => {
        control.addRoomMember(id, 'ben');
        const ben = member('Ben');
        control.removeRoomMember(id, 'Ben', 'left');
        await rooms.removeMember(id, ben);
      },
    ],
    ['done', 'approving a request that was approved', () => review('approve')],
    ['refused', 'rejecting a request that was approved', () => review('reject')],
    [
      'done',
      'dissolving a room that is dissolved',
      async () => {
        control.changeRoom(id, { status: 'archived' });
        await rooms.deleteRoom(id);
      },
    ],
    [
      'refused',
      'dissolving a room that the person may not see any more',
      async () => {
        control.forbidRoom(id);
        await rooms.deleteRoom(id);
      },
    ],
    [
      'done',
      'leaving a room that the person may not see any more',
      async () => {
        control.forbidRoom(id);
        await rooms.leaveRoom(id);
      },
    ],
    [
      'refused',
      'withdrawing a request that was approved',
      async () => {
        const request = control.requestToJoinRoom(id, 'ben');
        control.approveJoinRequests(id);
        await signIn(BEN);
        await rooms.cancelJoinRequest(id, request);
      },
    ],
  ])('if another device acted first, the result is "%s" for %s', async (outcome, _, act) => {
    const end = await act().then(
      () => 'done',
      ({ status }) => (status >= 403 ? 'refused' : status),
    );
    expect(end).toBe(outcome);
  });

  test('an agent’s session knows its room and its mode', async () => {
    expect(await rooms.getSessionBinding(ODD_ID)).toBeNull();
    await service.close();
    service = await startLocalService({ demo: true });
    control = service.control;
    await signIn();
    const links = (await agents.listAgents()).flatMap(({ sessions }) => sessions);
    const link = links.find(({ room }) => room);
    const roomId = link?.room?.roomId ?? '';
    const members = await rooms.listMembers(roomId);
    const member = members.find(({ ownBinding }) => ownBinding?.kivoSessionId === link?.id);

    const paused = { activationMode: 'paused' } as const;
    expect(await rooms.updateAgentMode(roomId, member?.id ?? '', paused)).toMatchObject(paused);
    const binding = await rooms.getSessionBinding(link?.id ?? '');
    expect(binding).toMatchObject({ ...paused, room: { id: roomId } });
  });
});
