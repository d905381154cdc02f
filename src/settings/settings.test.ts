/*
 * Tests the models behind the settings screens against a local service that is started anew for
 * each test, together with the app's own stores and clients. Faults are set on the service for a
 * coming request, and the tests then compare what was sent, what the stores hold and what the
 * person was told. Many cases concern order: answers that arrive late, presses that come twice,
 * and answers that are lost although the service did the work.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { officialRoomConfig } from '@/service/settings';
import { useAuthStore } from '@/service/sign-in/authStore';
import { clearProfileDevices, useProfileDevicesStore } from '@/storage/documents/profileDevices';
import { profileAccountClient } from '@/sync/account/clients/profileAccountClient';
import { roomInvitationClient } from '@/sync/account/clients/roomInvitationClient';
import type { Fault } from '../../local-service/faults';
import { HOME, type LocalService, startLocalService } from '../../local-service/server';
import { signOut } from './account/signOut';
import { createOfficialRoomJoin } from './contact/officialRoomJoin';
import { createQrSaving } from './contact/qrSaving';
import { createDeviceList } from './devices/deviceList';
import { keepSettingsFresh } from './keepSettingsFresh';
import { createProfileEditor } from './profile/profileEditor';

let service: LocalService;
let control: LocalService['control'];
// `vi.mock` is moved above the imports, so the functions read `service` only when they are called.
// By then `beforeEach` has set it.
vi.mock('@/service/http/serverAddress', () => ({
  getServerUrl: () => service.url,
  publicAddress: (path: string) => service.url + path,
}));

const { userId } = HOME;
const OTHER_PHONE = '+8613900139000';
/**
 * Shared by the tests and cleared before each one, so calls do not add up.
 */
const tell = vi.fn();
/**
 * A function, not a snapshot: each `auth()` reads the state as it is after the preceding step.
 */
const auth = useAuthStore.getState;
/**
 * The length of the result also tells how often a request was sent.
 */
const bodies = (name: string) => control.requests(name).map(({ body }) => body);

/**
 * Signs in on the service and in the app. Called again without a phone, it keeps the account and
 * changes the tokens.
 */
async function signIn(phone?: string) {
  const { token, refreshToken, user } = control.signIn(phone);
  await auth().login(token, refreshToken, user);
}

/**
 * Runs `meanwhile` after the service has answered the next request, but before the answer reaches the
 * phone.
 */
function beforeNextAnswer(meanwhile: () => unknown) {
  const send = fetch;
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    // The stub removes itself first, so requests made by `meanwhile` use the real `fetch` and do
    // not run it again.
    vi.unstubAllGlobals();
    // `finally` waits for the promise of `meanwhile` and then passes the answer on unchanged. This
    // is what holds the answer back.
    return send(...request).finally(meanwhile);
  });
}

// The service must run before anyone can sign in. The device store outlives a test, so the devices
// of the preceding one are removed.
beforeEach(async () => {
  service = await startLocalService();
  control = service.control;
  tell.mockClear();
  await clearProfileDevices(userId);
  await signIn();
});
afterEach(() => service.close());

describe('the profile', () => {
  // The picker returns two bytes without asking anyone, so `chooseAvatar` goes straight on to the
  // upload.
  const newEditor = () =>
    createProfileEditor(userId, { pickAvatar: async () => new Uint8Array([0xff, 0xd8]), tell });

  describe.each(['refresh', 'saveNickname', 'chooseAvatar'] as const)(
    'a late answer to %s',
    (action) => {
      test.each([
        ['a sign-out', () => signOut(userId)],
        ['another account', () => signIn(OTHER_PHONE)],
        ['new tokens', () => signIn()],
      ])('does not undo %s', async (_, change) => {
        const session = () => [auth().user?.id, auth().token, auth().refreshToken];
        let changed: unknown;
        beforeNextAnswer(async () => {
          await change();
          // Recorded after the change but before the late answer arrives, so a difference at the
          // end can come only from that answer.
          changed = session();
        });
        // `saveNickname` needs no open dialog here: the draft is empty, and an empty draft is sent
        // even though it equals the initial name.
        await newEditor()[action]();
        expect(session()).toEqual(changed);
        expect(tell).not.toHaveBeenCalled();
      });
    },
  );

  // The two actions are protected in different ways. A profile that was requested earlier is
  // ignored once the nickname is stored. The avatar is added to the user record as it is after the
  // upload, which already has the new name.
  test.each(['refresh', 'chooseAvatar'] as const)(
    'a new nickname is not undone by a slower %s',
    async (action) => {
      const editor = newEditor();
      editor.changeDraft(' 小林 ');
      beforeNextAnswer(editor.saveNickname);
      await editor[action]();
      // The spaces remain, because the draft is sent as it was typed.
      expect(auth().user?.name).toBe(' 小林 ');
    },
  );

  test('a nickname is sent only once, and the draft stays after a failure', async () => {
    const editor = newEditor();
    editor.editNickname();
    editor.changeDraft('');
    control.next('PATCH /auth/me', { type: 'refuse' });
    // The first call sets `saving` before it waits, so the second one returns at once.
    await Promise.all([editor.saveNickname(), editor.saveNickname()]);
    expect(bodies('PATCH /auth/me')).toEqual([{ name: '' }]);
    expect(tell.mock.calls).toEqual([['profile_nickname_save_failed']]);
    expect(editor.getState()).toMatchObject({ editing: true, draft: '', saving: false });
    expect(auth().user?.name).toBe('林晓');
  });

  // The last column lists the names that the service must have received.
  test.each([
    ['an unchanged nickname is not sent', { draft: '林晓' }, []],
    ['an empty nickname is sent', { draft: '' }, ['']],
    [
      'an unchanged nickname is sent while it is provisional',
      { draft: '林晓', nameSetupRequired: true },
      ['林晓'],
    ],
  ])('%s', async (_, { draft, ...fields }, sent) => {
    // The steps of `signIn` are written out here, so that the stored user can carry
    // `nameSetupRequired`.
    const { token, refreshToken, user } = control.signIn();
    await auth().login(token, refreshToken, { ...user, ...fields });
    const editor = newEditor();
    editor.editNickname();
    editor.changeDraft(draft);
    await editor.saveNickname();
    expect(bodies('PATCH /auth/me')).toEqual(sent.map((name) => ({ name })));
    // The dialog closes in the unsent case too, since there is nothing to save.
    expect(editor.getState().editing).toBe(false);
  });

  // The service has stored the name, so the lost answer must not be reported as a failure.
  test('a nickname is saved when only the answer was lost', async () => {
    const editor = newEditor();
    editor.changeDraft('小林');
    control.next('PATCH /auth/me', { type: 'loseAnswer' });
    await editor.saveNickname();
    expect(tell).not.toHaveBeenCalled();
    expect(auth().user?.name).toBe('小林');
  });

  // The columns after the title are the fault, the expected messages and whether the photo is
  // stored. Status 413 concerns the photo itself, while 503 says nothing about it and gives the
  // general message.
  test.each<[string, Fault, string[], boolean]>([
    ['a photo is saved if only the answer was lost', { type: 'loseAnswer' }, [], true],
    [
      'the message names the photo as the cause if the service refuses the photo',
      { type: 'refuse', status: 413 },
      ['profile_avatar_save_failed'],
      false,
    ],
    [
      'the message does not name the photo as the cause if the service is busy',
      { type: 'refuse', status: 503 },
      ['failure_service'],
      false,
    ],
  ])('%s', async (_, fault, told, isSaved) => {
    control.next('PUT /auth/me/avatar', fault);
    await newEditor().chooseAvatar();
    expect(tell.mock.calls.flat()).toEqual(told);
    // The profile is requested again, because the app and the service must agree on the avatar
    // whether it was saved or not.
    const { avatar } = await profileAccountClient.getProfile();
    expect([!!avatar, auth().user?.avatar]).toEqual([isSaved, avatar]);
  });

  test('an avatar file that cannot be read is reported', async () => {
    // The error looks like a lost connection, but it comes from reading the file. The message must
    // name the photo all the same.
    const pickAvatar = () => Promise.reject(new TypeError('Failed to fetch'));
    await createProfileEditor(userId, { pickAvatar, tell }).chooseAvatar();
    expect(tell.mock.calls).toEqual([['profile_avatar_save_failed']]);
  });

  test('is loaded at the start and for new tokens, but not for a new user record or a sign-out', async () => {
    const refresh = vi.fn(async () => {});
    // `keepSettingsFresh` returns the function that stops it, which runs when the test ends.
    onTestFinished(keepSettingsFresh([{ refresh }]));
    await newEditor().refresh();
    await signIn();
    await auth().logout();
    // One call comes from the start and one from the new tokens. The refreshed profile leaves the
    // tokens alone, and the sign-out changes the user id along with them.
    expect(refresh).toHaveBeenCalledTimes(2);
  });
});

describe('the devices', () => {
  const stored = () => useProfileDevicesStore.getState().devices;

  test('are loaded when the list is unfolded, but only while none are known', async () => {
    const list = createDeviceList(userId, tell);
    // The failed load leaves no devices known, so the first unfolding has to load them.
    control.next('GET /auth/devices', { type: 'refuse' });
    await list.refresh();
    expect(list.getState().failed).toBe(true);
    list.toggle();
    // `toggle` does not return its request, so the test polls until the device appears.
    await expect.poll(stored).toHaveLength(1);
    list.toggle();
    list.toggle();
    expect(list.getState()).toMatchObject({ open: true, failed: false });
    // The list was folded and unfolded again, and no second load was started.
    expect(useProfileDevicesStore.getState().refreshing).toBe(false);
  });

  test('a device that could not be signed out stays in the list, and the person is told', async () => {
    // Only the service learns of this sign-in. It adds a second device to the account while the
    // app keeps its own tokens.
    control.signIn();
    const list = createDeviceList(userId, tell);
    await list.refresh();
    const other = stored().find(({ current }) => !current)?.id ?? '';
    control.next('DELETE /auth/devices/*', { type: 'refuse', status: 409 });
    // The fault is meant for one request. If the second call were sent too, it would succeed and
    // remove the device.
    await Promise.all([list.revoke(other), list.revoke(other)]);
    expect(tell.mock.calls).toEqual([['device_revoke_failed']]);
    expect(stored()).toHaveLength(2);
    // Here the service did sign the device out, so it leaves the list and no further message is
    // added.
    control.next('DELETE /auth/devices/*', { type: 'loseAnswer' });
    await list.revoke(other);
    expect(tell).toHaveBeenCalledOnce();
    expect(stored()).toMatchObject([{ current: true }]);
  });

  test('a device that was signed out does not return with a list that was requested before', async () => {
    control.signIn();
    const list = createDeviceList(userId, tell);
    await list.refresh();
    const other = stored().find(({ current }) => !current)?.id ?? '';
    // The list that was requested first still names both devices and arrives after the revocation.
    beforeNextAnswer(() => list.revoke(other));
    await list.refresh();
    expect(stored()).toMatchObject([{ current: true }]);
  });
});

describe('the support room', () => {
  const LOOKUP = 'GET /public/official-room';
  const EXCHANGE = 'POST /room-invites/native/exchange';
  const JOIN = 'POST /room-invites/native/join';
  const room = { pathname: '/(main)/room-workspace', params: { roomId: 'room_official' } };

  // Presses twice at once on a new model and returns the route that was opened, or the notice if
  // none was.
  async function pressJoin() {
    const open = vi.fn();
    const { join, getState } = createOfficialRoomJoin(open);
    await Promise.all([join(), join()]);
    return open.mock.lastCall?.[0] ?? getState().notice;
  }

  test('is joined once by two quick presses, and a later press only opens the room', async () => {
    expect(await pressJoin()).toEqual(room);
    expect(bodies(EXCHANGE)).toHaveLength(1);
    expect(await pressJoin()).toEqual(room);
    // Still one join after both rounds, so the later press opened the room without joining again.
    expect(bodies(JOIN)).toEqual([{ joinHandle: expect.any(String) }]);
  });

  test('is not joined at once if this needs an approval: the invitation opens, and later presses say that the approval is pending', async () => {
    const { roomId, inviteToken: token } = control.setOfficialRoomPolicy('approval');
    expect(await pressJoin()).toEqual({
      pathname: '/spaces/[roomId]',
      params: { roomId, invite: token },
    });
    expect(bodies(JOIN)).toEqual([]);
    const { joinHandle = '' } = await roomInvitationClient.exchange({ roomId, token });
    // Asks for the approval directly through the client, so that the next press finds the request
    // pending.
    await roomInvitationClient.join({ joinHandle, message: 'Hello' });
    expect(await pressJoin()).toBe('room_invite_pending_body');
  });

  test('is opened when only the answer to the join was lost', async () => {
    control.next(JOIN, { type: 'loseAnswer' });
    expect(await pressJoin()).toEqual(room);
    expect(bodies(JOIN)).toHaveLength(1);
    // After the lost answer the invitation is exchanged a second time, but the join is not
    // repeated.
    expect(bodies(EXCHANGE)).toHaveLength(2);
  });

  // The last column counts the joins that are sent. It is 0 where an earlier answer already fails
  // to fit, and 1 where only the answer to the join itself names another room.
  test.each<[string, Record<string, unknown>, number]>([
    [LOOKUP, { inviteToken: 'stale' }, 0],
    [EXCHANGE, { entryState: 'joined', roomId: 'another' }, 0],
    [EXCHANGE, { invite: { room: { id: 'another', joinPolicy: 'open' } } }, 0],
    [EXCHANGE, { joinHandle: '' }, 0],
    [JOIN, { roomId: 'another' }, 1],
  ])('is not opened when %s answers %j', async (call, answer, joins) => {
    control.next(call, { type: 'alter', answer });
    expect(await pressJoin()).toBe('contact_join_failed');
    expect(bodies(JOIN)).toHaveLength(joins);
  });

  test.each<Fault>([{ type: 'hang' }, { type: 'alter', answer: { name: '' } }])(
    'is taken from the configuration if the lookup fails (%j). Without a configured room, nothing is sent',
    async (fault) => {
      control.next(LOOKUP, { type: 'refuse' });
      expect(await pressJoin()).toBe('contact_join_failed');
      expect(bodies(EXCHANGE)).toEqual([]);

      // The configuration is one shared object that is changed in place, so its values are copied
      // first and put back when the test ends.
      const unset = { ...officialRoomConfig };
      onTestFinished(() => void Object.assign(officialRoomConfig, unset));
      const roomId = control.addRoom(userId, { name: 'Support' });
      Object.assign(officialRoomConfig, { roomId, inviteToken: 'token' });
      control.next(LOOKUP, fault);
      expect(await pressJoin()).toMatchObject({ params: { roomId } });
    },
  );
});

// The saving can fail in two ways: by returning a reason or by rejecting. Each has its own
// message.
test.each([
  [async () => 'permission-denied' as const, 'contact_save_permission'],
  [() => Promise.reject(new Error('Disk full')), 'contact_save_failed'],
])('a message says why the contact QR code was not saved', async (outcome, status) => {
  const saveQr = vi.fn<Parameters<typeof createQrSaving>[0]>(outcome);
  const { save, getState } = createQrSaving(saveQr);
  // The second call comes while the first is still saving and must not start another one.
  await Promise.all([save(), save()]);
  expect(saveQr).toHaveBeenCalledOnce();
  expect(getState()).toEqual({ saving: false, status });
});
