import { expect, it } from 'vitest';
import { personalSyncIdentity } from '@/model/session/sessionSync';
import { assertSyncPage, type HistorySyncPage, judgeSyncPage } from './historySyncPage';

const pageOf = (from: number, to: number, target: number, mutations = to - from) =>
  ({
    ...personalSyncIdentity('daemon'),
    sessionId: 's',
    syncId: 'sync',
    fromRevision: from,
    toRevision: to,
    targetRevision: target,
    hasMore: to < target,
    mutations: Array.from({ length: mutations }, () => ({ subscriptionId: 'sync' })),
  }) as HistorySyncPage;

it.each([
  [{ syncId: 'earlier' }, 'invalid_history_sync_page'],
  [{ hasMore: true }, 'invalid_history_sync_page'],
  [{ fromRevision: '5' }, 'invalid_history_sync_page'],
  [{ fromRevision: 8 }, 'invalid_history_sync_page'],
  [{ targetRevision: 6 }, 'invalid_history_sync_page'],
  [{ mutations: null }, 'invalid_history_sync_page'],
  [{ daemonInstallationId: 'other' }, 'invalid_history_sync_identity'],
  [{ mutations: [{ subscriptionId: 'earlier' }] }, 'invalid_history_sync_mutation_identity'],
])('refuses a page with %j', (wrong, error) => {
  const page = { ...pageOf(5, 7, 7), ...wrong };
  expect(() => assertSyncPage(page, 's', 'sync', 'daemon')).toThrow(error);
});

it.each([
  ['begins where the replica ends', pageOf(5, 7, 9), 5, 'apply'],
  ['says that nothing is new', pageOf(5, 5, 5), 5, 'skip'],
  ['comes from a machine that has less', pageOf(3, 3, 3), 5, 'skip'],
  ['was overtaken by the stream', pageOf(5, 7, 9), 8, 'skip'],
  ['was partly overtaken', pageOf(5, 7, 9), 6, 'skip'],
  ['is empty and promises more', pageOf(5, 5, 9), 5, 'empty_history_sync_page'],
  ['is empty and claims a range', pageOf(5, 9, 9, 0), 5, 'empty_history_sync_page'],
  ['starts later than requested', pageOf(6, 9, 9), 5, 'invalid_history_sync_page'],
  ['repeats stored revisions', pageOf(0, 5, 9), 5, 'invalid_history_sync_page'],
])('a page after revision 5 that %s', (_name, page, cached, expected) => {
  const judge = () => judgeSyncPage(page, { asked: 5, cached });
  if (expected.endsWith('_page')) expect(judge).toThrow(expected);
  else expect(judge()).toBe(expected);
});
