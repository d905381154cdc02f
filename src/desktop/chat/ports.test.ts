/*
 * Tests the desktop ports against a stubbed host, and the history reader against a stubbed store.
 * For the ports, `hostAnswers` installs a global bridge that gives one fixed answer, and each test
 * checks what the port returns or which error it rejects with. The global is removed after each
 * test, so no answer leaks into the next.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { desktopAgentPort } from '@/desktop/bridge/desktopAgentPort';
import { desktopChatDataPort } from './desktopChatDataPort';
import { readDesktopChatHistory } from './readDesktopChatHistory';

afterEach(() => vi.unstubAllGlobals());

/**
 * The same mock stands behind `account.execute` and `sync.command`, so a call is counted whichever
 * of the two a port uses.
 */
function hostAnswers(answer: unknown) {
  const execute = vi.fn(async () => answer);
  const sync = { getState: vi.fn(), subscribe: vi.fn(), command: execute };
  vi.stubGlobal('vantorelDesktop', { account: { execute }, sync });
  return execute;
}

/**
 * The empty `workDir` is deliberate, because such a session must be accepted. An empty `machineId`
 * is refused for a session, but accepted for the agent below.
 */
const session = { id: 's1', userId: 'me', machineId: 'm', agentType: 'codex', workDir: '' };
const room = { id: 'r', name: '', status: 'active' };
const binding = { id: 'b', status: 'paused', activationMode: 'auto_follow', room };
const agent = { id: 'a', displayName: 'A', description: '', machineId: '', sessions: [] };
const { getSession, getRoomBinding } = desktopChatDataPort;
const { getAgent, listAgents, updateAgent } = desktopAgentPort;

test.each<[string, () => Promise<unknown>, unknown, unknown]>([
  ['a session without a directory', () => getSession('s1'), { session }, { id: 's1' }],
  ['a room agent', () => getRoomBinding('s1'), { binding }, { id: 'b', room }],
  ['no room', () => getRoomBinding('s1'), { binding: null }, null],
  ['an agent', () => getAgent('a'), { agent }, { id: 'a' }],
  ['no such agent', () => getAgent('a'), { agent: null }, null],
  ['no agents', listAgents, { agents: [] }, []],
])('an answer with %s is accepted', async (_, ask, value, expected) => {
  hostAnswers({ ok: true, value });
  const answer = await ask();
  // An empty array is truthy, so "no agents" is compared here. Only the rows that expect null take
  // the other branch.
  if (expected) expect(answer).toMatchObject(expected);
  else expect(answer).toBeNull();
});

// A key that is absent is not the same as null: `{ binding: null }` means no room, but `{}` is
// refused.
test.each<[string, () => Promise<unknown>, unknown]>([
  ['another session', () => getSession('s2'), { session }],
  [
    'a session without a machine',
    () => getSession('s1'),
    { session: { ...session, machineId: '' } },
  ],
  ['a missing binding', () => getRoomBinding('s1'), {}],
  ['a missing agent', () => getAgent('a'), {}],
  ['an incomplete agent in the list', listAgents, { agents: [agent, { id: 'b' }] }],
])('an answer with %s is refused', async (_, ask, value) => {
  hostAnswers({ ok: true, value });
  await expect(ask()).rejects.toMatchObject({ code: 'INVALID_OUTPUT' });
});

test('a refusal keeps the host’s code and message, and an invalid id is never sent', async () => {
  const error = { code: 'FORBIDDEN', message: 'No', retryable: true, action: 'sign-in' };
  const execute = hostAnswers({ ok: false, error });
  await expect(getSession('s1')).rejects.toMatchObject(error);
  await expect(updateAgent('a', { pinned: true })).rejects.toMatchObject(error);
  for (const id of ['', 'a\tb', 'a'.repeat(192)]) {
    await expect(getSession(id)).rejects.toMatchObject({ code: 'INVALID_INPUT' });
  }
  // The two calls are the refused ones above. The three invalid ids were rejected before they
  // reached the host.
  expect(execute).toHaveBeenCalledTimes(2);
});

// Each page is a limit and the sequence it must stay below. For 150 turns, 1500 messages are
// wanted: the first page holds 4001 to 5000, the second 3501 to 4000. With 120 stored, the first
// page is shorter than its limit of 300, which ends the reading.
test.each([
  [0.5, 5000, [[10, undefined]], 10],
  [30, 120, [[300, undefined]], 120],
  [
    150,
    5000,
    [
      [1000, undefined],
      [500, 4001],
    ],
    1500,
  ],
])(
  'the last %d turns of %i messages are read in the pages %j',
  async (turns, stored, pages, total) => {
    const all = Array.from({ length: stored }, (_, index) => ({ localSequence: index + 1 }));
    // Sequences start at 1, so the first slice keeps what is older than `beforeSequence`, and the
    // second keeps the newest of those.
    const getMessages = vi.fn(async (_account, _session, { limit, beforeSequence = stored + 1 }) =>
      all.slice(0, beforeSequence - 1).slice(-limit),
    );
    const messages = await readDesktopChatHistory({ getMessages } as never, 'me', 's', turns);
    expect(getMessages.mock.calls.map(([, , page]) => [page.limit, page.beforeSequence])).toEqual(
      pages,
    );
    expect(messages).toEqual(all.slice(-total));
  },
);
