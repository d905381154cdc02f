import { expect, test, vi } from 'vitest';
import type { Session } from '@/model/session/session';
import { createChatSessionActions, type SessionActionPorts } from './sessionActions';

test.each([
  ['a draft that was marked by hand', 'draft', [['s', { manualUnread: false }]], 0],
  ['any other session', undefined, [], 1],
])('%s can be marked as read', (_, localCreationState, changes, readings) => {
  const session = { id: 's', userState: { manualUnread: true }, localCreationState } as Session;
  const updateSessionUserState = vi.fn(async () => {});
  const markSessionRead = vi.fn(async () => {});
  const actions = createChatSessionActions(
    { accountId: 'me', sessionId: 's', getState: () => ({ session }) } as never,
    { runtime: { updateSessionUserState, markSessionRead } } as unknown as SessionActionPorts,
    () => {},
  );
  actions.handleToggleUnread();
  expect(updateSessionUserState.mock.calls).toEqual(changes);
  expect(markSessionRead).toHaveBeenCalledTimes(readings);
});
