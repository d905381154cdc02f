import { expect, test } from 'vitest';
import type { Machine } from '@/model/machine/machine';
import type { Session, SessionActivity } from '@/model/session/session';
import { useMachinesStore } from '@/model/stores/machinesStore';
import { personalSessionBodyStore } from '@/storage/bodies/personalSessionBodyStore';
import { db } from '@/storage/database/db';
import { type AccountRuntime, serveAccountBy } from '@/sync/account/accountRuntime';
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

/** Lets the machine say that the agents of these sessions are busy. Without a list, the machine is offline. */
function setMachine(busy?: string[]) {
  const machine = { id: 'm', name: 'm', online: !!busy, daemonInstallationId: 'd' } as Machine;
  useMachinesStore.setState({ machines: [machine] });
  const requestMachine = async (_machine: string, _method: string, params: object) => {
    const { sessionId } = params as { sessionId: string };
    return {
      ok: true,
      payload: { queue: { sessionId, pending: [], busy: busy?.includes(sessionId) } },
    };
  };
  serveAccountBy({ requestMachine } as unknown as AccountRuntime);
}

test('only workers that are named in the manager’s messages, and work or wait, are counted', async () => {
  const named = [
    session('sess_worker_runs', run('thinking')),
    session('sess_worker_waits', run('waiting_approval', 20)),
    session('sess_worker_silent', run('thinking', 1)),
    session('sess_worker_lost', run('thinking', 1)),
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
  setMachine(['sess_worker_silent']);
  expect(await countWorkersAtWork(['other', 'manager'])).toBe(3);
  expect(await countWorkersAtWork(['sess_worker_runs'])).toBe(0);
  setMachine();
  await expect(countWorkersAtWork(['manager'])).rejects.toThrow();
});
