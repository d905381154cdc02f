import { expect, it } from 'vitest';
import { roomRuntimeAdapterForAgent, roomRuntimeAgentType } from '@/model/room/roomRuntimeAdapters';

it.each([
  ['claude_code', 'claude'],
  ['codex', 'codex'],
  ['acp:helper', 'acp:helper'],
  ['pi', null],
  ['manager', null],
  ['openclaw', null],
  ['unheard-of', null],
])('the agent type %s joins rooms as %s', (type, runtime) => {
  expect(roomRuntimeAgentType(type)).toBe(runtime);
  expect(roomRuntimeAdapterForAgent(type)).toBe(runtime && type);
});
