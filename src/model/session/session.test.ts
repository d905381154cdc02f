/*
 * Checks how a change is merged into a held session, and how sessions, read times and activities
 * are compared, completed and judged too old. The merge cases share one record, `held`, and pass
 * it a patch; since merging returns a new record, no case depends on what an earlier one did. Most
 * of them use `toMatchObject`, so they look only at the fields they name. The remaining cases call
 * the smaller functions directly, mainly at their limits: equal values, missing values and
 * unreadable times.
 */
import { describe, expect, it } from 'vitest';
import {
  activityProjectionEqual,
  getLiveSessionActivitySnapshot,
  hasCoherentPreviewTuple,
  isCompleteSessionProjection,
  mergeReadWatermark,
  mergeSessionPatch,
  normalizeSession,
  type Session,
  type SessionPatch,
  type SessionUserState,
  sessionSnapshotEqual,
} from '@/model/session/session';

/**
 * Takes a minute from 0 to 59, so a larger number is a later time. The padding keeps the text a
 * valid ISO time: `at(5)` contains "10:05:00".
 */
const at = (minute: number) => `2026-03-01T10:${String(minute).padStart(2, '0')}:00.000Z`;

/**
 * Both read marks start above zero (revision 7, attention count 3), so that a change can be
 * behind, level with or ahead of each.
 */
const userState: SessionUserState = {
  sessionId: 's1',
  userId: 'u1',
  pinnedAt: at(1),
  lastReadAt: at(10),
  lastReadBodyRevision: 7,
  lastReadVisibleMessageCount: 20,
  lastReadVisibleMessageId: 'm20',
  lastReadAttentionCount: 3,
  lastReadAttentionId: 'a3',
  updatedAt: at(10),
};

/**
 * Revision 5 makes a patch with revision 4 an older one. `normalizeSession` sets absent fields
 * such as `deletedAt` and `activity` to null. A merged session has these nulls too, so it can be
 * compared with `held` as a whole.
 */
const held: Session = normalizeSession({
  id: 's1',
  machineId: 'm1',
  userId: 'u1',
  agentType: 'codex',
  agentSessionId: null,
  title: 'Held',
  status: 'active',
  workDir: '/repo',
  machineName: 'Studio',
  indexRevision: 5,
  lastMessagePreview: 'Old',
  lastMessagePreviewMessageId: 'm1',
  lastMessagePreviewAt: at(5),
  lastVisibleEventAt: at(10),
  lastUserMessageAt: at(10),
  lastActivityAt: at(10),
  createdAt: at(0),
  updatedAt: at(10),
  userState,
});

describe('mergeSessionPatch', () => {
  it('takes only the user state from an older change', () => {
    // Since 4 is below 5, the title is dropped, but the user state is still merged field by field:
    // `pinnedAt` is absent from the patch and therefore stays.
    const merged = mergeSessionPatch(held, {
      indexRevision: 4,
      title: 'Late',
      userState: { sessionId: 's1', userId: 'u1', manualUnread: true },
    });
    expect(merged).toMatchObject({
      title: 'Held',
      indexRevision: 5,
      userState: { manualUnread: true, pinnedAt: at(1), lastReadBodyRevision: 7 },
    });
    expect(mergeSessionPatch(held, { indexRevision: 4, title: 'Late' })).toEqual(held);
  });

  // These patches carry no `indexRevision`, so they are never treated as older. The unreadable
  // time "soon" loses to the held one. A preview is replaced without comparing times, which is why
  // one from minute 1 may follow one from minute 5.
  it.each<[string, SessionPatch, Partial<Session>]>([
    ['an absent field changes nothing', { title: undefined }, { title: 'Held' }],
    ['a null field clears the value', { machineName: null }, { machineName: null }],
    [
      'times of activity never move back',
      { lastActivityAt: at(9), lastVisibleEventAt: at(9), lastUserMessageAt: 'soon' },
      { lastActivityAt: at(10), lastVisibleEventAt: at(10), lastUserMessageAt: at(10) },
    ],
    [
      'times of activity move forward',
      { lastActivityAt: at(11), lastVisibleEventAt: at(12), lastUserMessageAt: at(13) },
      { lastActivityAt: at(11), lastVisibleEventAt: at(12), lastUserMessageAt: at(13) },
    ],
    [
      'a preview without its message is ignored',
      { lastMessagePreview: 'New', lastMessagePreviewAt: at(11) },
      { lastMessagePreview: 'Old', lastMessagePreviewMessageId: 'm1', lastMessagePreviewAt: at(5) },
    ],
    [
      'a complete preview is taken, even if it is older',
      { lastMessagePreview: 'New', lastMessagePreviewMessageId: 'm0', lastMessagePreviewAt: at(1) },
      { lastMessagePreview: 'New', lastMessagePreviewMessageId: 'm0', lastMessagePreviewAt: at(1) },
    ],
    [
      'an empty preview removes the old one',
      { lastMessagePreview: null, lastMessagePreviewMessageId: null, lastMessagePreviewAt: null },
      { lastMessagePreview: null, lastMessagePreviewMessageId: null, lastMessagePreviewAt: null },
    ],
    ['null removes the user state', { userState: null }, { userState: null }],
  ])('%s', (_name, patch, expected) => {
    expect(mergeSessionPatch(held, patch)).toMatchObject(expected);
  });

  it('keeps an internal session internal, and never turns a created session into a draft', () => {
    // Without a revision, both values of the patch would simply overwrite the held ones. The merge
    // has to restore them afterwards.
    const merged = mergeSessionPatch(
      { ...held, nativeSessionVisibility: 'internal', localCreationState: 'created' },
      { nativeSessionVisibility: 'user', localCreationState: 'draft' },
    );
    expect(merged).toMatchObject({
      nativeSessionVisibility: 'internal',
      localCreationState: 'created',
    });
  });

  // Goes through `mergeSessionPatch`, because the function that merges user states is not
  // exported.
  const merge = (incoming: Partial<SessionUserState>) =>
    mergeSessionPatch(held, { userState: { sessionId: 's1', userId: 'u1', ...incoming } })
      .userState;

  it('replaces all fields of a read mark together, and never moves it back', () => {
    // The two marks are decided separately. Revision 3 is behind 7, so the count 99 is refused
    // together with its message id. The attention counts are equal at 3, and a tie goes to the
    // incoming record, hence "a3b".
    expect(
      merge({
        lastReadAt: at(9),
        lastReadBodyRevision: 3,
        lastReadVisibleMessageCount: 99,
        lastReadVisibleMessageId: 'm99',
        lastReadAttentionCount: 3,
        lastReadAttentionId: 'a3b',
        updatedAt: at(9),
      }),
    ).toMatchObject({
      lastReadAt: at(10),
      lastReadBodyRevision: 7,
      lastReadVisibleMessageCount: 20,
      lastReadVisibleMessageId: 'm20',
      lastReadAttentionCount: 3,
      lastReadAttentionId: 'a3b',
      updatedAt: at(10),
    });
    // With equal revisions the incoming mark wins as a whole. It has no message id, so the result
    // is null and not "m20", which belonged to the count of 20.
    expect(merge({ lastReadBodyRevision: 7, lastReadVisibleMessageCount: 21 })).toMatchObject({
      lastReadVisibleMessageCount: 21,
      lastReadVisibleMessageId: null,
    });
    // Null is an explicit clearing and not an older time, so the rule against moving back does not
    // apply.
    expect(merge({ lastReadAt: null })?.lastReadAt).toBeNull();
  });

  it('keeps `readSyncPending` until a change sets it to false', () => {
    expect(merge({ readSyncPending: true })?.readSyncPending).toBe(true);
    const pending = mergeSessionPatch(held, { userState: merge({ readSyncPending: true }) });
    // Both calls start from `pending`, so the first result cannot influence the second. Called
    // without an argument, it passes undefined, which counts as no statement about the flag.
    const next = (readSyncPending?: boolean) =>
      mergeSessionPatch(pending, { userState: { sessionId: 's1', userId: 'u1', readSyncPending } })
        .userState?.readSyncPending;
    expect([next(), next(false)]).toEqual([true, false]);
  });
});

// Undefined means that nothing was reported, and null that the time is cleared.
it('merges read times', () => {
  expect(mergeReadWatermark(at(1), undefined)).toBe(at(1));
  expect(mergeReadWatermark(at(1), null)).toBeNull();
  expect(mergeReadWatermark(at(1), at(2))).toBe(at(2));
  expect(mergeReadWatermark(at(2), at(1))).toBe(at(2));
  expect(mergeReadWatermark(undefined, at(1))).toBe(at(1));
});

it('sets a missing activity time', () => {
  expect(normalizeSession({ ...held, lastActivityAt: null }).lastActivityAt).toBe(at(10));
  // Empty texts count as missing too, so the current time is used. The five seconds allow for the
  // time that passes between the two readings of the clock.
  const now = normalizeSession({ ...held, lastActivityAt: '', updatedAt: '' }).lastActivityAt;
  expect(Math.abs(Date.now() - Date.parse(now))).toBeLessThan(5000);
});

it('compares sessions field by field, whatever the order of the fields', () => {
  const reordered = Object.fromEntries(Object.entries(held).reverse()) as unknown as Session;
  // The copy has another field order and its own `userState` object, so neither order nor identity
  // may matter. An undefined field equals an absent one, but null is a value of its own.
  expect(sessionSnapshotEqual(held, { ...reordered, userState: { ...userState } })).toBe(true);
  expect(sessionSnapshotEqual(held, { ...held, modelId: undefined })).toBe(true);
  expect(sessionSnapshotEqual(held, { ...held, modelId: null })).toBe(false);
  expect(
    sessionSnapshotEqual(held, { ...held, userState: { ...userState, manualUnread: true } }),
  ).toBe(false);
});

it('compares activities without the time at which they were reported', () => {
  const run = { runId: 'r1', runPhase: 'thinking', updatedAt: at(1) } as const;
  expect(activityProjectionEqual(run, { ...run, updatedAt: at(2) })).toBe(true);
  expect(activityProjectionEqual(run, { ...run, toolCallCount: 1 })).toBe(false);
  expect(activityProjectionEqual(null, undefined)).toBe(true);
  expect(activityProjectionEqual(run, null)).toBe(false);
});

it('ignores an activity that was last reported more than five minutes ago', () => {
  const activity = { runId: 'r1', runPhase: 'thinking', updatedAt: at(0) } as const;
  // Minute 5 is exactly 300,000 ms after the report. The limit itself still counts as live, and
  // one millisecond more ends the activity. `toBe` also requires that the same object comes back,
  // not a copy.
  const now = Date.parse(at(5));
  expect(getLiveSessionActivitySnapshot(activity, { now })).toBe(activity);
  expect(getLiveSessionActivitySnapshot(activity, { now: now + 1 })).toBeNull();
  const timeless = { ...activity, updatedAt: undefined };
  expect(getLiveSessionActivitySnapshot(timeless, { now })).toBe(timeless);
});

it('distinguishes a complete session from a change', () => {
  expect(isCompleteSessionProjection(held)).toBe(true);
  // `held` has null here, which is a known value: the agent has no conversation id yet. Undefined
  // means that the record doesn't say, so it can only be a change.
  expect(isCompleteSessionProjection({ ...held, agentSessionId: undefined })).toBe(false);
  expect(isCompleteSessionProjection({ ...held, lastMessagePreviewAt: 'never' })).toBe(false);
  expect(isCompleteSessionProjection(null)).toBe(false);
  // A patch that carries none of the three preview fields is coherent, but one that carries only
  // the time is not.
  expect(hasCoherentPreviewTuple({ title: 'x' })).toBe(true);
  expect(hasCoherentPreviewTuple({ lastMessagePreviewAt: at(1) })).toBe(false);
});
