import { expect, test, vi } from 'vitest';
import { subscribeHostEvents } from '@/desktop/host/events';
import { changingAgents } from './agentRevision';

test('a revision of the agents is published even if the answer to a change is lost', async () => {
  const tell = vi.fn();
  const end = subscribeHostEvents(tell);
  await expect(changingAgents(Promise.reject(new Error('lost')))).rejects.toThrow('lost');
  end();
  expect(tell.mock.calls).toMatchObject([[{ type: 'agent-revision' }]]);
});
