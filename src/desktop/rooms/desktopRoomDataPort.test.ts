/*
 * Tests the port's reads and its sending of messages against a fake host, which is put on
 * `globalThis` where the port looks for it. Each test installs the answers it needs, calls the
 * port, and checks the result or the error's code. Some also check what the host was asked. The
 * host is removed after each test, so a test that installs none meets a missing bridge.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { DesktopDataQuery } from '@/platform/desktopHost/bridge';
import { desktopRoomDataPort } from './desktopRoomDataPort';

const host = globalThis as { vantorelDesktop?: unknown };
afterEach(() => {
  delete host.vantorelDesktop;
});

const room = { id: 'r', name: 'Team', status: 'active', lastSequence: '10' };
const member = { id: 'm', principalType: 'human', ownerUserId: 'me', displayAlias: 'Me' };
const message = (sequence: string, fields = {}) => ({
  id: `id ${sequence}`,
  roomId: 'r',
  sequence,
  ...fields,
});

/** Installs a host that gives these answers. */
function answering(answers: Record<string, unknown>) {
  // Answers depend only on the method, not on its arguments. A method without an entry still
  // succeeds, with the value undefined.
  const query = vi.fn(async ({ method }: DesktopDataQuery) => ({
    ok: true,
    value: answers[method],
  }));
  host.vantorelDesktop = { data: { query } };
  return query;
}

test('a room gets the newer `lastSequence` of its summary and details, and its members are not requested', async () => {
  const query = answering({
    getRoomSummaries: [{ ...room, roomDetail: { ...room, lastSequence: '9' } }],
    getRoomMembers: [{ roomId: 'r', payload: member }],
  });
  // The summary says 10 and the detail 9. Compared as text, '9' would win, so this also shows that
  // sequences are compared as numbers.
  expect(await desktopRoomDataPort.readRoom('me', 'r')).toMatchObject({
    room: { lastSequence: '10' },
    membershipId: undefined,
  });
  // The one request is for the summaries. The prepared member answer stays unused, because the
  // room was found in the list.
  expect(query).toHaveBeenCalledOnce();
  answering({
    getRoomSummaries: [room, { ...room, id: 'hidden', isHidden: true }],
    getRoomMembers: [],
  });
  // 'other' is not in the list, so its members are requested before the read fails; the empty
  // member list lets that request succeed. 'hidden' is found, but its flag makes it fail with the
  // same code.
  for (const id of ['other', 'hidden']) {
    await expect(desktopRoomDataPort.readRoom('me', id)).rejects.toMatchObject({
      code: 'NOT_FOUND',
    });
  }
});

test.each([
  ['a nameless room in the list', { getRoomSummaries: [room, { ...room, id: 'x', name: 1 }] }],
  [
    'the detail of another room',
    { getRoomSummaries: [{ ...room, roomDetail: { ...room, id: 'x' } }] },
  ],
  ['an invalid sequence', { getRoomSummaries: [{ ...room, lastSequence: 'new' }] }],
  ['a member of another room', { getRoomMembers: [{ roomId: 'x', payload: member }] }],
  ['an object in place of the list', { getRoomSummaries: {} }],
])('the answer is rejected if it contains %s', async (_, answers) => {
  // The defaults are valid and a case replaces one of them, so the failure can only come from that
  // answer.
  answering({ getRoomSummaries: [room], getRoomMembers: [], ...answers });
  const { readRoom, readMembers } = desktopRoomDataPort;
  // Both reads are needed: a wrong summary makes `readRoom` fail, a wrong member only
  // `readMembers`.
  await expect(Promise.all([readRoom('me', 'r'), readMembers('me', 'r')])).rejects.toMatchObject({
    code: 'INVALID_OUTPUT',
    retryable: false,
  });
});

// With `before`, the surplus message is dropped from the front, with `after` from the end. In the
// fifth case only message 3 is returned, but the window starts at 1, so there is more although
// `hasOlder` is false.
test.each([
  // Requested page, stored messages, sync state; expected sequences and `hasMore`.
  [{ before: '4', limit: 2 }, ['1', '2', '3'], null, ['2', '3'], true],
  [{ after: '0', limit: 2 }, ['1', '2', '3'], null, ['1', '2'], true],
  [{ before: '3', limit: 2 }, ['1', '2'], null, ['1', '2'], false],
  [{ before: '3', limit: 2 }, ['1', '2'], { hasOlder: true }, ['1', '2'], true],
  [{ before: '4', limit: 2 }, ['3'], { hasOlder: false, windowStartSequence: '1' }, ['3'], true],
  [{ before: '4', limit: 2 }, ['3'], { hasOlder: false, windowStartSequence: '3' }, ['3'], false],
  [{ after: '0', limit: 2 }, ['1', '2'], { hasOlder: true }, ['1', '2'], false],
])(
  'reading the page %j of the messages %j with the sync state %j',
  async (page, held, syncState, sequences, hasMore) => {
    const query = answering({
      getRoomMessages: held.map((sequence) => message(sequence)),
      getRoomSyncState: syncState,
    });
    const answer = await desktopRoomDataPort.readMessages('me', 'r', page);
    expect(answer.messages.map(({ sequence }) => sequence)).toEqual(sequences);
    expect(answer.hasMore).toBe(hasMore);
    // The host is asked for 3 messages where the caller wants 2. The third only tells whether
    // there are more.
    expect(query.mock.calls[0]?.[0].args).toEqual(['me', 'r', { ...page, limit: 3 }]);
  },
);

// The limits lie just outside the allowed range: pages go up to 999 messages and ids up to 191
// characters.
test.each([
  ['me', 'r', { limit: 0 }],
  ['me', 'r', { limit: 1000 }],
  ['me', 'r', { limit: 2.5 }],
  ['me', 'r', { after: '1', before: '2' }],
  ['x'.repeat(192), 'r', {}],
  ['me', '', {}],
])(
  'account %s, room "%s", page %j is refused before anything is asked',
  async (account, id, page) => {
    const query = answering({});
    await expect(desktopRoomDataPort.readMessages(account, id, page)).rejects.toMatchObject({
      code: 'INVALID_INPUT',
    });
    expect(query).not.toHaveBeenCalled();
  },
);

test('a message is sent as plain data, and the answer must belong to the same room', async () => {
  const draft = { clientMessageId: 'c', text: 'Hi', attachmentIds: [], mentionMembershipIds: [] };
  // No host is installed at this point, so the valid draft fails at the bridge.
  await expect(desktopRoomDataPort.sendMessage('r', draft)).rejects.toMatchObject({
    code: 'BRIDGE_UNAVAILABLE',
    message: 'Desktop Room account bridge is unavailable.',
  });

  const execute = vi.fn();
  host.vantorelDesktop = { account: { execute } };
  execute.mockResolvedValueOnce({ ok: true, value: { message: message('51') } });
  expect(await desktopRoomDataPort.sendMessage('r', draft)).toMatchObject({ sequence: '51' });
  // This message differs from the accepted one in its sequence and room, and the room is what
  // makes it fail.
  execute.mockResolvedValueOnce({ ok: true, value: { message: message('52', { roomId: 'x' }) } });
  await expect(desktopRoomDataPort.sendMessage('r', draft)).rejects.toMatchObject({
    code: 'INVALID_OUTPUT',
  });
  // The host's own error must come through with all four fields, not just its code.
  const refusal = { code: 'FORBIDDEN', message: 'No', retryable: true, action: 'sign-in' };
  execute.mockResolvedValueOnce({ ok: false, error: refusal });
  await expect(desktopRoomDataPort.sendMessage('r', draft)).rejects.toMatchObject(refusal);
});
