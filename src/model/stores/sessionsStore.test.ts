import { beforeEach, describe, expect, it, vi } from 'vitest';
import { normalizeSession, type Session } from '@/model/session/session';
import { putListedSession, useSessionsStore } from '@/model/stores/sessionsStore';

const at = (minute: number) => `2026-03-01T10:${String(minute).padStart(2, '0')}:00.000Z`;

function session(id: string, fields: Partial<Session> = {}): Session {
  return normalizeSession({
    id,
    machineId: 'm1',
    userId: 'u1',
    agentType: 'codex',
    title: id,
    status: 'active',
    workDir: '/repo',
    createdAt: at(0),
    lastActivityAt: at(0),
    updatedAt: at(0),
    lastVisibleEventAt: null,
    lastUserMessageAt: null,
    ...fields,
  });
}

const withPreview = (id: string, text: string, time: string) =>
  session(id, {
    lastMessagePreview: text,
    lastMessagePreviewMessageId: `${id}-${text}`,
    lastMessagePreviewAt: time,
  });

const store = useSessionsStore.getState;
const ids = () => store().sessions.map(({ id }) => id);
const find = (id: string) => store().sessions.find((item) => item.id === id);

/** Returns how often `run` makes the store call its subscribers. */
function notifications(run: () => void): number {
  const listener = vi.fn();
  const unsubscribe = useSessionsStore.subscribe(listener);
  run();
  unsubscribe();
  return listener.mock.calls.length;
}

beforeEach(() => {
  useSessionsStore.setState(useSessionsStore.getInitialState(), true);
});

describe('the list', () => {
  it('shows ordinary sessions, and workers without a named agent, in order', () => {
    store().setSessions([
      session('old'),
      session('gone', { deletedAt: at(1) }),
      session('substrate', { nativeSessionVisibility: 'internal', agentSessionId: 'native' }),
      session('twin', { agentSessionId: 'native' }),
      session('sess_worker_1', { nativeSessionVisibility: 'internal', createdAt: at(2) }),
      session('sess_worker_2', { nativeSessionVisibility: 'internal', agentIdentityId: 'a1' }),
      session('new', { lastUserMessageAt: at(5) }),
    ]);
    expect(ids()).toEqual(['new', 'sess_worker_1', 'old']);
    expect(store().loading).toBe(false);
  });

  it('shows the worker of a named agent exactly as long as it waits for the person', () => {
    const activity = { runId: 'r', runPhase: 'waiting_approval' } as const;
    const hidden = { nativeSessionVisibility: 'internal', agentIdentityId: 'a1' } as const;
    const worker = session('sess_worker_1', { ...hidden, activity });
    store().upsertSession(worker);
    putListedSession({ ...worker, title: 'Renamed', activity: null });
    expect(find(worker.id)).toMatchObject({ title: 'Renamed', activity });
    store().updateSessionActivity(worker.id, { ...activity, runPhase: 'tool_running' });
    expect(ids()).toEqual([]);
  });

  it('moves a session only when its sort key changes', () => {
    store().setSessions([session('a', { createdAt: at(2) }), session('b', { createdAt: at(1) })]);
    store().upsertSession({ id: 'b', title: 'Renamed', lastActivityAt: at(9) });
    expect(ids()).toEqual(['a', 'b']);
    store().upsertSession({ id: 'b', lastUserMessageAt: at(9) });
    expect(ids()).toEqual(['b', 'a']);
    store().updateSessionUserState('a', { pinnedAt: at(3) });
    expect(ids()).toEqual(['a', 'b']);
  });

  it('notifies subscribers once for a batch', () => {
    store().setSessions([session('a'), session('b')]);
    const calls = notifications(() =>
      store().upsertSessions([
        { id: 'a', deletedAt: at(1) },
        { id: 'b', title: 'Renamed' },
        withPreview('c', 'hello', at(1)),
      ]),
    );
    expect(calls).toBe(1);
    expect(ids()).toEqual(['b', 'c']);
    expect(find('b')?.title).toBe('Renamed');
    expect(store().previews).toEqual({ c: 'hello' });
  });

  it('notifies nobody when nothing changed', () => {
    const known = withPreview('a', 'hello', at(1));
    store().setSessions([known]);
    expect(
      notifications(() => {
        store().upsertSession({ ...known });
        store().upsertSessions([{ id: 'a', title: known.title }]);
        store().upsertSessions([]);
        store().upsertSession({ id: 'unknown', deletedAt: at(1) });
        store().setPreview('a', 'hello', at(1));
        store().updateSessionActivity('a', null);
        store().updateSessionActivity('unknown', { runId: 'r', runPhase: 'thinking' });
        store().applyActivity('a', at(0), 'older');
      }),
    ).toBe(0);
  });

  it('fills in missing times of a new session, and drops a preview without a message id', () => {
    store().upsertSession({ id: 'a', agentType: 'codex', lastMessagePreview: 'hello' });
    const added = find('a');
    expect(added?.createdAt).toBeTruthy();
    expect(added).toMatchObject({
      updatedAt: added?.createdAt,
      lastActivityAt: added?.createdAt,
      lastMessagePreview: null,
      lastMessagePreviewAt: null,
    });
    expect(store().previews).toEqual({});
  });
});

describe('previews', () => {
  it('are never replaced by older ones, and stay after the session was deleted', () => {
    store().setSessions([withPreview('a', 'second', at(2))]);
    store().upsertSession(withPreview('a', 'first', at(1)));
    expect(store().previews.a).toBe('second');
    store().upsertSession(withPreview('a', 'edited', at(2)));
    expect(store().previews.a).toBe('edited');
    store().upsertSession({ ...withPreview('a', 'last', at(3)), deletedAt: at(3) });
    expect(ids()).toEqual([]);
    expect(store().previews.a).toBe('edited');
  });
});

describe('applyActivity', () => {
  beforeEach(() => {
    const userState = { sessionId: 'a', userId: 'u1', lastReadAt: at(5), manualUnread: true };
    store().setSessions([session('a', { lastActivityAt: at(5), userState }), session('b')]);
    store().setPreview('a', 'held', at(5));
  });

  it('moves times forward and shows the newer preview', () => {
    store().applyActivity('a', at(6), 'newer', { userMessageAt: at(6), lastReadAt: at(4) });
    expect(find('a')).toMatchObject({
      lastActivityAt: at(6),
      lastUserMessageAt: at(6),
      lastVisibleEventAt: at(6),
      userState: { lastReadAt: at(5), manualUnread: false },
    });
    expect(store().previews.a).toBe('newer');
  });

  it('does not move times back after an older activity', () => {
    store().applyActivity('a', at(4), 'older', { lastReadAt: null });
    expect(find('a')).toMatchObject({
      lastActivityAt: at(5),
      userState: { lastReadAt: null, manualUnread: false },
    });
    expect(store().previews.a).toBe('held');
  });

  it('creates a user state for a session that has none', () => {
    store().applyActivity('b', at(1), undefined, { lastReadAt: at(1) });
    expect(find('b')?.userState).toMatchObject({ sessionId: 'b', userId: 'u1', lastReadAt: at(1) });
  });
});
