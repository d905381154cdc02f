import { describe, expect, it } from 'vitest';
import type { Agent } from '@/model/agent/agent';
import type { RoomMessageAuthor } from '@/model/room/room';
import {
  applyIncomingRoomMessageUnread,
  deriveCompactAgentParticipation,
  projectAgentWorkspaceRuntimeUnavailable,
} from '@/model/room/roomAgents';

describe('applyIncomingRoomMessageUnread', () => {
  const me = { principalType: 'human', ownerUserId: 'me' } as RoomMessageAuthor;
  const myAgent = { ...me, principalType: 'agent' } as RoomMessageAuthor;
  const summary = { lastReadSequence: '9', lastSequence: '9', unreadCount: 0 };

  it.each([
    ['my next message is read', summary, me, '10', { lastReadSequence: '10', unreadCount: 0 }],
    ['my message after a gap is not', summary, me, '11', { lastReadSequence: '9', unreadCount: 1 }],
    [
      'later messages stay unread after my own message',
      { ...summary, lastSequence: '12' },
      me,
      '10',
      { lastReadSequence: '10', unreadCount: 1 },
    ],
    [
      'a message of my agent is unread, like one of another person',
      summary,
      myAgent,
      '10',
      { lastReadSequence: '9', unreadCount: 1 },
    ],
    [
      'an old message changes nothing',
      { ...summary, unreadCount: 1 },
      myAgent,
      '8',
      { lastReadSequence: '9', unreadCount: 1 },
    ],
    ['a room never read', { lastSequence: '0' }, myAgent, '1', { unreadCount: 1 }],
  ])('%s', (_, room, author, sequence, expected) => {
    expect(applyIncomingRoomMessageUnread(room, { author, sequence }, 'me')).toEqual(expected);
  });
});

it.each([
  [{ activationMode: 'auto_follow', bindingStatus: 'paused' }, 'auto'],
  [{ bindingStatus: 'paused' }, 'paused'],
  [{}, null],
  [{ activationMode: 'mention_only', availability: 'ready' }, 'mention'],
  [{ activationMode: 'mention_only', availability: 'unavailable' }, 'offline'],
  [{ activationMode: 'paused', availability: 'unavailable' }, 'paused'],
  [{ principalType: 'human', availability: 'unavailable' }, null],
])('a member with %o takes part as %s', (fields, participation) => {
  const member = { principalType: 'agent', ...fields };
  expect(deriveCompactAgentParticipation(member)).toBe(participation);
});

describe('projectAgentWorkspaceRuntimeUnavailable', () => {
  const agent = {
    machineId: 'm1',
    availability: 'ready',
    repairAction: 'retry',
    sessions: [{ machineId: 'm1' }, { machineId: 'm2' }],
  } as Agent;

  it('makes an agent unavailable if its machine was removed', () => {
    expect(projectAgentWorkspaceRuntimeUnavailable(agent, 'm1')).toMatchObject({
      availability: 'unavailable',
      repairAction: null,
      sessions: [{ machineId: 'm2' }],
    });
  });

  it('removes only the sessions on the removed machine', () => {
    const changed = projectAgentWorkspaceRuntimeUnavailable(agent, 'm2');
    expect(changed).toEqual({ ...agent, sessions: [{ machineId: 'm1' }] });
    expect(projectAgentWorkspaceRuntimeUnavailable(agent, 'm3')).toBe(agent);
  });
});
