import { expect, onTestFinished, test, vi } from 'vitest';
import type { SessionActivity } from '@/model/session/session';
import { aSession } from '@/projects/testing/accountFixtures';
import { stopRoomAgentTask } from './stopRoomAgentTask';

function stop(age: number, answer: { ok: boolean; error?: string }) {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const activity = { updatedAt: new Date(Date.now() - age).toISOString() } as SessionActivity;
  const request = vi.fn(async () => answer);
  return { request, stopped: stopRoomAgentTask(aSession('s', { activity }), 'daemon', request) };
}

test('a run that was active five minutes ago is stopped on its machine', async () => {
  const { request, stopped } = stop(300_000, { ok: true });
  await stopped;
  expect(request).toHaveBeenCalledExactlyOnceWith('X', 'chat.abort', {
    protocolVersion: 2,
    dataEpoch: 2,
    daemonInstallationId: 'daemon',
    sessionId: 's',
    agentType: 'codex',
    agentSessionId: null,
    workDir: '/app',
  });
});

test.each([
  [300_001, { ok: true }, 'room_agent_no_active_task', 0],
  [0, { ok: false }, 'agent_stop_failed', 1],
  [0, { ok: false, error: 'busy' }, 'busy', 1],
])(
  'stopping a run that was last active %i ms ago, with the answer %j, fails with %s',
  async (age, answer, failure, requests) => {
    const { request, stopped } = stop(age, answer);
    await expect(stopped).rejects.toThrow(failure);
    expect(request).toHaveBeenCalledTimes(requests);
  },
);
