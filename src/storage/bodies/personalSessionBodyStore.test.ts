import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { MessageEnvelope } from '@/model/message/messagePayload';
import type {
  PersonalBodyDelta,
  PersonalBodyMutation,
  PersonalBodySnapshot,
  PersonalBodySnapshotEntry,
} from '@/storage/bodies/bodyRevision';
import { personalSessionBodyStore as store } from '@/storage/bodies/personalSessionBodyStore';

const identity = { protocolVersion: 2, dataEpoch: 2, daemonInstallationId: 'daemon' };
const scope = { ...identity, sessionId: 's', subscriptionId: 'stream' };

const envelope = (id: string, fields: Partial<MessageEnvelope> = {}): MessageEnvelope => ({
  id,
  sessionId: 's',
  role: 'agent',
  ts: 1,
  payload: `text of ${id}`,
  ...fields,
});

type Change = Partial<PersonalBodyMutation> & { id: string };

/** One mutation for each change, beginning after `fromRevision`. A "tombstone" removes its message. */
function delta(fromRevision: number, ...changes: Change[]): PersonalBodyDelta {
  const mutations = changes.map(({ id, ...change }, index) => ({
    ...scope,
    revision: fromRevision + index + 1,
    mutation: 'upsert',
    messageId: id,
    message: change.mutation === 'tombstone' ? undefined : envelope(id),
    sequence: fromRevision + index + 1,
    ...change,
  }));
  return { ...scope, fromRevision, toRevision: fromRevision + changes.length, mutations };
}

const entry = (id: string, sequence: number, revision = sequence): PersonalBodySnapshotEntry => ({
  message: envelope(id),
  sequence,
  revision,
});

const snapshot = (
  snapshotRevision: number,
  messages: PersonalBodySnapshotEntry[],
  fields: Partial<PersonalBodySnapshot> = {},
): PersonalBodySnapshot => ({
  ...identity,
  sessionId: 's',
  snapshotRevision,
  messages,
  hasOlder: false,
  firstAvailableSeq: 1,
  ...fields,
});

const ids = async () => (await store.getMessages('u', 's')).map(({ id }) => id);
const user = { role: 'user' } as const;

beforeEach(() => store.removeAccount('u'));

describe('a delta', () => {
  test('from revision 0 creates the stored conversation', async () => {
    const listener = vi.fn();
    const unsubscribe = store.subscribe('u', 's', listener);
    const state = await store.applyDelta('u', delta(0, { id: 'a' }, { id: 'b' }));
    unsubscribe();
    expect(state).toMatchObject({
      cachedBodyRevision: 2,
      firstCachedSeq: 1,
      lastCachedSeq: 2,
      hasOlder: false,
    });
    expect(listener.mock.calls).toEqual([[state, undefined]]);
    expect(await ids()).toEqual(['a', 'b']);
  });

  const five = ['a', 'b', 'c', 'd', 'e'].map((id) => ({ id }));
  test.each([
    ['an older start', delta(4, { id: 'x' }), 'expected delta from 5, received 4'],
    ['a gap', delta(5, { id: 'x' }, { id: 'y', revision: 8 }), 'expected mutation revision 7'],
    ['a wrong end', { ...delta(5, { id: 'x' }), toRevision: 8 }, 'delta range does not match'],
    ['no mutation', delta(5), 'delta range does not match mutations'],
    ["another session's change", delta(5, { id: 'x', sessionId: 't' }), 'delta mutation identity'],
    [
      "another daemon's change",
      delta(5, { id: 'x', daemonInstallationId: 'y' }),
      'delta authority',
    ],
    ['no message', delta(5, { id: 'x', message: undefined }), 'visible mutation requires message'],
    ['a bad state', delta(5, { id: 'x', deliveryState: null as never }), 'invalid delivery state'],
    [
      'another data epoch',
      { ...delta(5, { id: 'x' }), dataEpoch: 1 },
      'invalid personal authority',
    ],
    ["another message's sequence", delta(5, { id: 'x' }, { id: 'y', sequence: 1 }), 'UNIQUE'],
  ])('with %s changes nothing', async (_, refused, message) => {
    await store.applyDelta('u', delta(0, ...five));
    const before = await store.getState('u', 's');
    await expect(store.applyDelta('u', refused)).rejects.toThrow(message);
    expect(await store.getState('u', 's')).toEqual(before);
    expect(await ids()).toEqual(['a', 'b', 'c', 'd', 'e']);
  });

  test('can remove a message and add it again in the same batch', async () => {
    await store.applyDelta(
      'u',
      delta(
        0,
        { id: 'a' },
        { id: 'b' },
        { id: 'a', mutation: 'tombstone' },
        { id: 'b', mutation: 'tombstone' },
        { id: 'b', deliveryState: 'queued' },
        { id: 'b', deliveryState: 'completed' },
      ),
    );
    expect(await store.getMessages('u', 's')).toMatchObject([
      { id: 'b', localSequence: 6, deliveryState: 'completed' },
    ]);
  });

  test('that begins again from revision 0 never puts an answered message back into the queue', async () => {
    const question = { id: 'question', sequence: 1 };
    const changes: Change[] = [
      { ...question, deliveryState: 'queued' },
      { id: 'answer' },
      { ...question, deliveryState: 'completed' },
    ];
    // The machine's daemon is installed anew, and once more after it has sent the first change again.
    for (const count of [3, 1, 3]) {
      await store.startOver('u', 's', 'daemon');
      await store.applyDelta('u', delta(0, ...changes.slice(0, count)));
    }
    expect(await store.getMessages('u', 's')).toMatchObject([
      { id: 'question', deliveryState: 'completed' },
      { id: 'answer' },
    ]);
  });

  test('stores attachments without previews and invalid details', async () => {
    const file = { path: '/a', name: 'a', mimeType: 'image/png', kind: 'image' };
    const bad = { ...file, byteSize: -1, sha256: 'b'.repeat(63), previewData: 'data:x' };
    const payload = { v: 1, type: 'user', content: 'hi', attachments: [bad] };
    const message = envelope('a', { ...user, payload: JSON.stringify(payload) });
    await store.applyDelta('u', delta(0, { id: 'a', message }));
    const [stored] = await store.getMessages('u', 's');
    expect(JSON.parse(stored?.payload ?? '')).toEqual({ ...payload, attachments: [file] });
  });
});

describe('a snapshot', () => {
  test('replaces the messages from its first sequence on, and keeps older ones', async () => {
    await store.applySnapshot(
      'u',
      snapshot(3, [entry('old', 1), entry('stale', 2), entry('x', 3)]),
    );
    const next = snapshot(5, [entry('x', 2, 4), entry('y', 4, 5)], { hasOlder: true });
    expect(await store.applySnapshot('u', next)).toMatchObject({
      cachedBodyRevision: 5,
      hasOlder: false,
    });
    expect(await ids()).toEqual(['old', 'x', 'y']);
  });

  test('that is older is refused, unless the caller names the revision to be replaced', async () => {
    await store.applyDelta('u', delta(0, { id: 'a' }, { id: 'b', mutation: 'tombstone' }));
    const older = snapshot(1, [entry('b', 1)]);
    await expect(store.applySnapshot('u', older)).rejects.toMatchObject({ code: 'stale_snapshot' });
    await store.applySnapshot('u', older, { replaceCachedRevision: 2 });
    expect(await ids()).toEqual(['b']);
    expect(await store.getState('u', 's')).toMatchObject({ cachedBodyRevision: 1 });
  });

  test('can be followed by pages of older messages; without a snapshot, a page is refused', async () => {
    const page = snapshot(9, [entry('a', 1)], { hasOlder: true });
    await expect(store.applyPage('u', page)).rejects.toMatchObject({ code: 'revision_gap' });
    await store.applySnapshot('u', snapshot(9, [entry('b', 2)], { hasOlder: true }));
    expect((await store.getState('u', 's'))?.hasOlder).toBe(true);
    expect((await store.applyPage('u', page)).hasOlder).toBe(false);
    expect(await ids()).toEqual(['a', 'b']);
  });
});

test('a deleted conversation refuses data until it is restored, and an older restoration is refused', async () => {
  await store.applyDelta('u', delta(0, { id: 'a' }));
  await store.markDeleted('u', 's', 4);
  expect(await ids()).toEqual([]);
  await expect(store.applyDelta('u', delta(1, { id: 'b' }))).rejects.toMatchObject({
    code: 'session_deleted',
    message: 'late personal body data rejected',
  });
  await expect(store.restoreSession('u', 's', 3)).rejects.toMatchObject({
    code: 'session_deleted',
  });
  await store.restoreSession('u', 's', 5);
  await store.markDeleted('u', 's', 4);
  await store.applyDelta('u', delta(0, { id: 'a' }));
  expect(await store.getState('u', 's')).toMatchObject({ deleted: false, deletionRevision: 5 });
});

describe('reading', () => {
  const message = (id: string) => ({ id, message: envelope(id, user) });
  const conversation = [
    message('1'),
    { id: '2' },
    { id: '3' },
    message('4'),
    { id: '5' },
    { id: '6' },
  ];

  beforeEach(() => store.applyDelta('u', delta(0, ...conversation, message('7'), { id: '8' })));

  test.each([
    [{ turnLimit: 2 }, '45678'],
    [{ turnLimit: 5 }, '12345678'],
    [{ turnLimit: 1, beforeSequence: 7 }, '456'],
  ])('getMessagesByUserTurns with %j returns the messages %s', async (options, expected) => {
    const read = await store.getMessagesByUserTurns('u', 's', options);
    expect(read.map(({ id }) => id).join('')).toBe(expected);
  });

  test.each([
    [{ limit: 3 }, '678'],
    [{ limit: 2, beforeSequence: 5 }, '34'],
    [{ messageIds: ['8', '2', 'x'] }, '28'],
    [{ messageIds: [] }, ''],
  ])('getMessages with %j returns the messages %s', async (options, expected) => {
    const read = await store.getMessages('u', 's', options);
    expect(read.map(({ id }) => id).join('')).toBe(expected);
  });

  test('refuses limits that are not positive whole numbers', async () => {
    await expect(store.getMessages('u', 's', { limit: 2.5 })).rejects.toThrow(
      'limit must be positive',
    );
    const turns = store.getMessagesByUserTurns('u', 's', { turnLimit: 0 });
    await expect(turns).rejects.toThrow('turnLimit must be positive');
    expect(() => store.subscribe('u', '', () => {})).toThrow('are required');
  });
});
