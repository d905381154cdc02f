import { beforeEach, expect, test, vi } from 'vitest';
import { ApiError } from '@/service/http/apiError';
import { latestGuest, noteGuest } from '@/service/sign-in/latestGuest';
import { createRoomAccess } from './roomAccess';
import type { RoomAccessClient } from './roomAccessClient';

const invitation = vi.fn<RoomAccessClient['invitation']>();
const apply = vi.fn<RoomAccessClient['apply']>();
const roomName = vi.fn<RoomAccessClient['roomName']>();
const onAdmitted = vi.fn();

const ANN = '13900000001';
const BEN = '13900000002';

const invited = { id: 'r', name: 'Plans', description: '' };

beforeEach(() => {
  vi.resetAllMocks();
  invitation.mockResolvedValue(invited);
  roomName.mockResolvedValue('Private');
  noteGuest(ANN);
});

async function open(roomId = 'r') {
  const access = createRoomAccess({ roomId, client: { invitation, apply, roomName }, onAdmitted });
  await access.start();
  return access;
}

test.each([
  [invited, 'invited', 'Plans', false],
  [{ ...invited, id: 'another' }, 'scoped', 'Private', false],
  [new ApiError(404, ''), 'scoped', 'Private', false],
  [new ApiError(410, ''), 'scoped', 'Private', true],
  [new ApiError(403, ''), 'failed', '', false],
  [new ApiError(500, ''), 'failed', '', false],
  [new Error('offline'), 'failed', '', false],
])('the invitation %o leads to the phase "%s"', async (answer, phase, name, hasDeadInvitation) => {
  if (answer instanceof Error) invitation.mockRejectedValue(answer);
  else invitation.mockResolvedValue(answer);
  expect((await open()).getState()).toMatchObject({ phase, roomName: name, hasDeadInvitation });
});

test('without an invitation nobody can apply, but an earlier application may be pending', async () => {
  invitation.mockRejectedValue(new ApiError(404, ''));
  const access = await open();
  for (const outcome of ['needs_application', 'join_closed']) {
    expect(access.handleOutcome(outcome, ANN)).not.toBeNull();
    expect(access.getState().phase).toBe('scoped');
  }
  access.handleOutcome('pending_approval', ANN);
  expect(access.getState().phase).toBe('pending');
});

test.each([
  [404, true, 'scoped'],
  [410, true, 'scoped'],
  [400, false, 'invited'],
  [500, false, 'invited'],
])(
  'a verification refused with %i means that the invitation is dead: %s',
  async (status, isLost, phase) => {
    const access = await open();
    expect(access.handleFailure(new ApiError(status, ''))).toBe(isLost);
    const state = { phase, roomName: 'Plans', hasDeadInvitation: isLost };
    expect(access.getState()).toMatchObject(state);
  },
);

test('an invitation may be revoked while the person writes an application', async () => {
  const access = await open();
  access.handleOutcome('needs_application', ANN);
  access.write('你好');
  apply.mockRejectedValueOnce(new ApiError(410, ''));
  await access.apply();
  const state = { phase: 'scoped', hasDeadInvitation: true, error: null, sending: false };
  expect(access.getState()).toMatchObject(state);
});

test('an application needs a text, is sent once, and can be repeated after a failure', async () => {
  const access = await open();
  access.handleOutcome('needs_application', ANN);
  access.write(' \n　');
  await access.apply();
  expect(access.getState().error).toBe('room_invite_message_required');
  expect(apply).not.toHaveBeenCalled();

  access.write(' 你好 ');
  apply.mockRejectedValueOnce(new Error('offline'));
  await Promise.all([access.apply(), access.apply()]);
  expect(apply).toHaveBeenCalledExactlyOnceWith('r', '你好', expect.any(Function));
  expect(access.getState()).toMatchObject({ error: 'room_invite_join_failed', phase: 'applying' });

  apply.mockResolvedValueOnce({ outcome: 'pending_approval', scopedPath: '' });
  await access.apply();
  expect(access.getState()).toMatchObject({ error: null, phase: 'pending' });
  apply.mockResolvedValueOnce({ outcome: 'joined', scopedPath: '/spaces/r' });
  await access.apply();
  expect(onAdmitted).toHaveBeenCalledExactlyOnceWith('/spaces/r');
});

test.each([
  ['the same person', ANN, '你好'],
  ['somebody else', BEN, ''],
])(
  'an application is not sent as the person who has signed in from another tab; its text is shown again if %s continues',
  async (_, next, text) => {
    const access = await open();
    access.handleOutcome('needs_application', ANN);
    access.write('你好');
    apply.mockImplementationOnce(async (_room, _message, isApplicant) => {
      latestGuest.setState({ phone: BEN });
      expect(isApplicant()).toBe(false);
      throw new ApiError(401, '');
    });
    await access.apply();
    expect(access.getState()).toMatchObject({ phase: 'invited', otherGuest: '0002' });

    noteGuest(next);
    access.handleOutcome('needs_application', next);
    const state = { phase: 'applying', message: text, otherGuest: '', error: null };
    expect(access.getState()).toMatchObject(state);
  },
);

test('an applicant confirms the number again if somebody else has signed in before the application was shown', async () => {
  const access = await open();
  latestGuest.setState({ phone: BEN });
  access.handleOutcome('needs_application', ANN);
  expect(access.getState()).toMatchObject({ phase: 'invited', otherGuest: '0002' });
});
