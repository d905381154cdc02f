import { expect, test, vi } from 'vitest';
import { subscribeHostEvents } from '@/desktop/host/events';
import { changingAgents } from './agentRevision';

test('a change whose answer was lost has the agents read again, too', async () => {
  const tell = vi.fn();
  const end = subscribeHostEvents(tell);
  await expect(changingAgents(Promise.reject(new Error('lost')))).rejects.toThrow('lost');
  end();
  expect(tell.mock.calls).toMatchObject([[{ type: 'agent-revision' }]]);
});
