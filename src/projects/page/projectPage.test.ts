/*
 * Tests the paging model and the page model without a service. For paging, `startPaging` holds
 * back every load until the test answers it, so that the order of scrolls, failures and restarts
 * is under control. The page model runs on filled stores and mocked calls, which show what is
 * hidden, created, listed or opened.
 */
import { expect, test, vi } from 'vitest';
import type { ListAnswer } from '@/model/account/listAnswers';
import { aProject, aSession, fillStores, signInAs } from '@/projects/testing/accountFixtures';
import type { SessionPageResult } from '@/sync/engine/sessionLists';
import { createProjectPage } from './projectPage';
import { createSessionPaging, resolveProjectSessionPageSurfaceState } from './sessionPaging';

/**
 * Lets waiting promise callbacks run without moving the clock on. It needs fake timers to be in
 * use.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

function startPaging(projectId = 'p') {
  fillStores({});
  // Open requests in the order they were made. `answer` settles the oldest one first.
  const answers: { resolve(page: SessionPageResult): void; reject(error: unknown): void }[] = [];
  const asked: unknown[] = [];
  const paging = createSessionPaging(projectId, {
    connectivity: () => 'connected',
    load(_id, page) {
      asked.push(page);
      return new Promise((resolve, reject) => answers.push({ resolve, reject }));
    },
  });
  paging.start();
  // `outcome`: where the next page begins, null if there is none, or an error.
  const answer = (outcome: number | null | { status: number }) => {
    const next = answers.shift();
    // The first check is needed because `typeof null` is 'object' as well. So null resolves as the
    // last page, 900 resolves with more to come before 900, and `{ status: 500 }` rejects.
    if (outcome && typeof outcome === 'object') next?.reject(outcome);
    else next?.resolve({ loaded: 100, hasMore: outcome !== null, nextBefore: outcome });
    return settle();
  };
  const surface = (
    projectAvailable: boolean,
    sessionCount: number,
    localIndexLoading = false,
    answer: ListAnswer = 'answered',
  ) =>
    resolveProjectSessionPageSurfaceState({
      ...paging.getState(),
      projectAvailable,
      sessionCount,
      localIndexLoading,
      answer,
    });
  return { paging, asked, answer, surface };
}

test('each scroll gesture that reaches the end requests one page, or a failed page again', async () => {
  const { paging, asked, answer, surface } = startPaging();
  await answer(900);
  // Neither this call nor a position three screens from the end requests a page. At 0.4 screens
  // one is requested.
  paging.reachEnd();
  paging.scroll(3);
  expect(asked).toEqual([{ limit: 100 }]);
  paging.scroll(0.4);
  await answer({ status: 500 });
  expect(surface(true, 100)).toBe('error');
  // The same gesture doesn't repeat the failed page, so the count stays at two. `recover` then
  // repeats it without a gesture.
  paging.scroll(0.1);
  expect(asked).toHaveLength(2);
  paging.recover();
  await answer({ status: 500 });

  vi.advanceTimersByTime(1000);
  paging.scroll(0);
  paging.beginGesture();
  paging.reachEnd();
  await answer(null);
  paging.beginGesture();
  paging.reachEnd();
  // The three requests come from the scroll to 0.4, from `recover` and from the calls after the
  // pause. They ask for the same page, since none had loaded before. After the answer null, the
  // last gesture adds nothing.
  expect(asked.slice(1)).toEqual(Array(3).fill({ limit: 100, before: 900 }));
});

test('a refused request hides the sessions, but not if the page was left and opened again since', async () => {
  const { paging, answer, surface } = startPaging();
  // Leaving and opening again puts a second request behind the first. The first 404 belongs to the
  // visit that has ended, so the surface stays 'pending'; the second one counts.
  paging.stop();
  paging.start();
  await answer({ status: 404 });
  expect(surface(true, 0)).toBe('pending');
  await answer({ status: 404 });
  paging.recover();
  // `recover` doesn't lift a refusal, and five stored sessions don't outweigh it.
  expect(surface(true, 5)).toBe('forbidden');
});

test('without a project record nothing is requested, and the stored lists decide what is shown', () => {
  const { asked, surface } = startPaging('');
  expect(asked).toEqual([]);
  expect([surface(true, 1), surface(false, 0, true)]).toEqual(['ready', 'pending']);
  // No project, no sessions and no index being loaded: the answer for the stored lists alone makes
  // the difference.
  const unlisted = (answer: ListAnswer) => surface(false, 0, false, answer);
  expect([unlisted('awaited'), unlisted('failed'), unlisted('answered')]).toEqual([
    ...['pending', 'error', 'gone'],
  ]);
});

test('a session is hidden while it is being deleted, and is back after a failure', async () => {
  const runtime = fillStores({ sessions: [aSession('a'), aSession('b')] });
  const page = createProjectPage(
    { machineId: 'X', workDir: '/app' },
    { runtime, client: { createProject: vi.fn() } },
  );
  const shown = () => page.getState().sessions.map(({ id }) => id);
  runtime.deleteSession.mockRejectedValueOnce(new Error('refused'));
  const deleting = page.deleteSession('a');
  // Checked before the deletion is awaited, because the row has to vanish at once.
  expect(shown()).toEqual(['b']);
  await expect(deleting).rejects.toThrow('refused');
  expect(shown()).toEqual(['a', 'b']);
});

test.each([
  { when: 'nothing comes between', created: 1, listed: 1, opened: 1 },
  { when: 'the page is left at once', created: 0, listed: 0, opened: 0 },
  { when: 'the page is left during the request', created: 1, listed: 1, opened: 0 },
  { when: 'the account changes during the request', created: 1, listed: 0, opened: 0 },
])('what "~/src" creates, lists and opens when $when', async ({ when, ...expected }) => {
  const runtime = fillStores({});
  const createProject = vi.fn(async (machineId: string, workDir: string) => {
    // `leave` is assigned further down. This works because `resolveHome` returns before it calls
    // `createProject`, which the case "left at once" relies on too.
    if (when.includes('left')) leave();
    if (when.includes('account')) signInAs('somebody else');
    return aProject(machineId, workDir);
  });
  const route = { machineId: 'X', workDir: '~/src' };
  const page = createProjectPage(route, { runtime, client: { createProject } });
  // Serves as both callbacks, so `opened: 0` also proves that no failure was reported.
  const report = vi.fn();
  const leave = page.resolveHome(report, report);
  if (when.includes('at once')) leave();
  await settle();
  expect({
    created: createProject.mock.calls.length,
    listed: runtime.persistProject.mock.calls.length,
    opened: report.mock.calls.length,
  }).toEqual(expected);
});
