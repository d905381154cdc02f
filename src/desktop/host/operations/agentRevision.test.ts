import { expect, test, vi } from 'vitest';
import { subscribeHostEvents } from '@/desktop/host/events';
import { thenPublishRevision } from './agentRevision';

test('a revision of the agents is published even if the answer to a change is lost', async () => {
  const listener = vi.fn();
  const end = subscribeHostEvents(listener);
  await expect(thenPublishRevision(Promise.reject(new Error('lost')))).rejects.toThrow('lost');
  end();
  expect(listener.mock.calls).toMatchObject([[{ type: 'agent-revision' }]]);
});
