import { expect, test } from 'vitest';
import type { Session, SessionActivity } from '@/model/session/session';
import { personalSessionBodyStore } from '@/storage/bodies/personalSessionBodyStore';
import { db } from '@/storage/database/db';
import { countWorkersAtWork } from './workersAtWork';

const HOUR = 3_600_000;
const hoursAgo = (hours: number) => new Date(Date.now() - hours * HOUR).toISOString();

const session = (id: string, activity: SessionActivity | null = null): Session => ({
  id,
  machineId: 'm',
  userId: 'u',
  agentType: 'claude',
  title: id,
  status: 'active',
  workDir: '/w',
  nativeSessionVisibility: 'internal',
  agentIdentityId: 'scout',
  lastActivityAt: hoursAgo(0),
  createdAt: hoursAgo(0),
  updatedAt: hoursAgo(0),
  activity,
});
const run = (runPhase: SessionActivity['runPhase'], hours = 0): SessionActivity => ({
  runId: 'run',
  runPhase,
  updatedAt: hoursAgo(hours),
});

test('only workers that are named in the manager’s messages, and work or wait, are counted', async () => {
  const named = [
    session('sess_worker_runs', run('thinking')),
    session('sess_worker_waits', run('waiting_approval', 20)),
    session('sess_worker_silent', run('thinking', 1)),
    session('sess_worker_done'),
    session('sess_other', run('thinking')),
  ];
  // Its id is the beginning of a named worker's id.
  const unnamed = session('sess_worker_run', run('thinking'));
  for (const record of [session('manager'), ...named, unnamed]) await db.putSession(record);

  const identity = {
    sessionId: 'manager',
    protocolVersion: 2,
    dataEpoch: 2,
    daemonInstallationId: 'd',
    subscriptionId: 's',
  };
  await personalSessionBodyStore.applyDelta('u', {
    ...identity,
    fromRevision: 0,
    toRevision: named.length,
    mutations: named.map(({ id }, index) => ({
      ...identity,
      revision: index + 1,
      mutation: 'message',
      sequence: index + 1,
      message: {
        id: `m-${id}`,
        sessionId: 'manager',
        role: 'agent',
        ts: index,
        payload: `[创建 Agent · Links](vantorel://session/${id}) Opens all links.`,
      },
    })),
  });
  expect(await countWorkersAtWork(['other', 'manager'])).toBe(2);
  expect(await countWorkersAtWork(['sess_worker_runs'])).toBe(0);
});
