/*
 * Checks what a guest's requests to a room look like and how a refusal is reported. `fetch` is
 * replaced in each test that sends something, and the server's address comes from `serverUrl`,
 * which a test can change.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { changeRoomAsGuest, scopedRoomApi, scopedRoomEventsUrl } from './scopedRoomApi';

let serverUrl = 'https://service.example';
// Vitest moves this call above the imports, so `serverUrl` may only be read inside the inner
// function, which runs later.
vi.mock('@/service/http/serverAddress', () => ({ getServerUrl: () => serverUrl }));

function answerWith(body: string, init?: ResponseInit) {
  // Each call gets its own `Response`, because a body can be read only once.
  const fetched = vi.fn(async () => new Response(body, init));
  vi.stubGlobal('fetch', fetched);
  return fetched;
}

afterEach(() => vi.unstubAllGlobals());

test("requests are sent with the room's id and cookies, and without a token", async () => {
  const fetched = answerWith('{"messages":[]}');
  const shared = { cache: 'no-store', credentials: 'include', signal: expect.any(AbortSignal) };
  const room = { 'X-Vantorel-Room-Id': 'r1' };
  expect(await scopedRoomApi('r1')('/room-browser/messages?limit=50')).toEqual({ messages: [] });
  // The headers are compared as a whole, so an added access token would fail the test.
  // `Content-Type` is expected only below, where there is a body.
  expect(fetched).toHaveBeenLastCalledWith(
    'https://service.example/api/room-browser/messages?limit=50',
    { ...shared, headers: room },
  );
  await changeRoomAsGuest('r1')(
    (send) => send('POST /room-browser/read-state', {}, { lastReadSequence: '1' }),
    'repeatable',
  );
  expect(fetched).toHaveBeenLastCalledWith('https://service.example/api/room-browser/read-state', {
    ...shared,
    method: 'POST',
    body: '{"lastReadSequence":"1"}',
    headers: { ...room, 'Content-Type': 'application/json' },
  });
});

// The message is the body, or the status text if the body is empty.
test.each([
  ['{"error":"ended"}', '{"error":"ended"}'],
  ['', 'Unauthorized'],
])(
  'a refusal with the body "%s" throws an error, and the request is not sent again',
  async (body, message) => {
    const fetched = answerWith(body, { status: 401, statusText: 'Unauthorized' });
    const failure = { name: 'ApiError', status: 401, message };
    await expect(scopedRoomApi('r1')('/room-browser/bootstrap')).rejects.toMatchObject(failure);
    expect(fetched).toHaveBeenCalledOnce();
  },
);

// The scheme follows the server's, and the local address goes without "/api". In the room's id,
// "&" becomes "%26" and the space "+".
test.each([
  ['https://service.example', 'wss://service.example/api/room-browser/events?roomId=a%26b+c'],
  ['http://127.0.0.1:4000', 'ws://127.0.0.1:4000/room-browser/events?roomId=a%26b+c'],
])('the events of %s come from %s', (server, address) => {
  // The value remains after the test, so a test added below has to set its own.
  serverUrl = server;
  expect(scopedRoomEventsUrl('a&b c')).toBe(address);
});
