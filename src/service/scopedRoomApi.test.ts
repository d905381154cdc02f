import { afterEach, expect, test, vi } from 'vitest';
import { scopedRoomApi, scopedRoomEventsUrl } from './scopedRoomApi';

let serverUrl = 'https://service.example';
vi.mock('@/service/http/serverAddress', () => ({ getServerUrl: () => serverUrl }));

function answerWith(body: string, init?: ResponseInit) {
  const fetched = vi.fn(async () => new Response(body, init));
  vi.stubGlobal('fetch', fetched);
  return fetched;
}

afterEach(() => vi.unstubAllGlobals());

test.each([
  [{}, {}],
  [{ method: 'POST', body: '{}', keepalive: true }, { 'Content-Type': 'application/json' }],
  [{ body: 'a', headers: { 'content-type': 'text/plain' } }, { 'content-type': 'text/plain' }],
  [{ credentials: 'omit' as const }, {}],
])("%j is sent with the room's id and cookies, and without a token", async (request, headers) => {
  const fetched = answerWith('{"messages":[]}');
  expect(await scopedRoomApi('r1', '/messages?limit=50', request)).toEqual({ messages: [] });
  expect(fetched).toHaveBeenCalledExactlyOnceWith(
    'https://service.example/api/room-browser/messages?limit=50',
    {
      ...request,
      cache: 'no-store',
      credentials: 'include',
      headers: { ...headers, 'X-Vantorel-Room-Id': 'r1' },
    },
  );
});

test.each([
  ['{"error":"ended"}', '{"error":"ended"}'],
  ['', 'Unauthorized'],
])(
  'a refusal with the body "%s" throws an error, and the request is not sent again',
  async (body, message) => {
    const fetched = answerWith(body, { status: 401, statusText: 'Unauthorized' });
    const failure = { name: 'ApiError', status: 401, message };
    await expect(scopedRoomApi('r1', '/bootstrap')).rejects.toMatchObject(failure);
    expect(fetched).toHaveBeenCalledOnce();
  },
);

test.each([
  ['https://service.example', 'wss://service.example/api/room-browser/events?roomId=a%26b+c'],
  ['http://127.0.0.1:4000', 'ws://127.0.0.1:4000/room-browser/events?roomId=a%26b+c'],
])('the events of %s come from %s', (server, address) => {
  serverUrl = server;
  expect(scopedRoomEventsUrl('a&b c')).toBe(address);
});
