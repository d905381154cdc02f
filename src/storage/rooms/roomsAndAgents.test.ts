import { beforeEach, describe, expect, test } from 'vitest';
import type { Agent } from '@/model/agent/agent';
import { readRoom, readRoomMember, readRoomSummary } from '@/model/read/readRoom';
import type { RoomMember, RoomMessage, RoomSummary, RoomSyncState } from '@/model/room/room';
import { db } from '@/storage/database/db';

const at = (second: number) => `2026-01-01T00:00:${String(second).padStart(2, '0')}.000Z`;

const room = (id: string, fields: Partial<RoomSummary> = {}) =>
  readRoomSummary({ id, name: id, updatedAt: at(1), ...fields }) as RoomSummary;
const message = (sequence: string, fields: Partial<RoomMessage> = {}) =>
  ({
    id: `m${sequence}`,
    roomId: 'r',
    sequence,
    createdAt: at(1),
    text: sequence,
    ...fields,
  }) as RoomMessage;
const window = (roomId: string) =>
  ({ accountId: 'u', roomId, windowStartSequence: '1', windowEndSequence: '9' }) as RoomSyncState;

const agent = (id: string, fields: Partial<Agent> = {}) =>
  ({
    id,
    displayName: id,
    systemPrompt: `Be ${id}.`,
    managerConfig: { defaultWorkerAgentType: 'codex', defaultWorkerModelId: null },
    machineId: 'm1',
    availability: 'online',
    repairAction: null,
    pinnedAt: null,
    updatedAt: at(1),
    sessions: [],
    ...fields,
  }) as unknown as Agent;
const link = (id: string, machineId = 'm1', second = 1) => ({
  id,
  machineId,
  lastActivityAt: at(second),
  title: id,
});

const sequences = async (options?: Parameters<typeof db.getRoomMessages>[2]) =>
  (await db.getRoomMessages('u', 'r', options)).map(({ sequence }) => sequence);

beforeEach(() => db.clearAll());

describe('room messages', () => {
  test('are read in numeric order, even with huge sequences, and a limit keeps the newest', async () => {
    const huge = ['9007199254740992', '9007199254740993'];
    const all = ['9', '10', '101', ...huge];
    await db.saveRoomMessages(
      'u',
      'r',
      [...all].reverse().map((sequence) => message(sequence)),
    );
    expect(await sequences()).toEqual(all);
    expect(await sequences({ limit: 2 })).toEqual(huge);
    expect(await sequences({ after: '9', limit: 2 })).toEqual(huge);
    expect(await sequences({ before: '101', limit: 1 })).toEqual(['10']);
    expect(await sequences({ after: '9', before: huge[1], limit: 0 })).toEqual([
      '10',
      '101',
      huge[0],
    ]);
  });

  test('replace stored ones with the same id or sequence, and a batch is stored as a whole or not at all', async () => {
    await db.saveRoomMessages('u', 'r', [message('1'), message('2')]);
    await db.saveRoomMessages('u', 'r', [
      message('1', { id: 'other' }),
      message('3', { id: 'm2' }),
    ]);
    const kept = (await db.getRoomMessages('u', 'r')).map(({ id, sequence }) => [id, sequence]);
    expect(kept).toEqual([
      ['other', '1'],
      ['m2', '3'],
    ]);
    const incomplete = message('5', { createdAt: undefined });
    await expect(db.saveRoomMessages('u', 'r', [message('4'), incomplete])).rejects.toThrow();
    expect(await sequences()).toEqual(['1', '3']);
  });

  test('are deleted if they are before the history floor or older than the retention limit', async () => {
    await db.saveRoomMessages('u', 'r', [
      message('9'),
      message('50'),
      message('51', { createdAt: at(30) }),
      message('52', { createdAt: '' }),
    ]);
    await db.putRoomSyncState(window('r'));
    await db.applyRoomHistoryFloor('u', 'r', '50');
    expect(await sequences()).toEqual(['50', '51', '52']);
    expect(await db.getRoomSyncState('u', 'r')).toBeNull();
    await db.pruneRoomMessagesBefore('u', 'r', at(30));
    expect(await sequences()).toEqual(['51', '52']);
  });
});

test('a new list removes missing rooms with their messages, and keeps the fields that a list never has', async () => {
  const roomDetail = readRoom({ id: 'r', description: 'known' });
  await db.upsertRoomSummary('u', room('r', { roomDetail, membershipId: 'me' }));
  for (const id of ['r', 'left']) {
    await db.saveRoomMessages('u', id, [message('1')]);
    await db.putRoomSyncState(window(id));
  }
  await db.replaceRoomSummaries('u', [
    room('r', { name: 'Renamed' }),
    room('n', { updatedAt: at(2) }),
  ]);
  expect(await db.getRoomSummaries('u')).toEqual([
    room('n', { updatedAt: at(2) }),
    room('r', { name: 'Renamed', roomDetail, membershipId: 'me' }),
  ]);
  expect(await sequences()).toEqual(['1']);
  expect(await db.getRoomMessages('u', 'left')).toEqual([]);
  expect(await db.getRoomSyncState('u', 'left')).toBeNull();
});

describe('agents', () => {
  test('are read with all fields, pinned agents first, and the latest session of each agent first', async () => {
    const pinned = agent('pinned', { pinnedAt: at(1) });
    const busy = agent('busy', {
      updatedAt: at(9),
      sessions: [link('s1'), link('s2', 'm1', 2)],
      isEditable: false,
    });
    await db.replaceAgents('u', [agent('idle'), busy, pinned]);
    const agents = await db.getAgents('u');
    expect(agents.map(({ id }) => id)).toEqual(['pinned', 'busy', 'idle']);
    expect(agents[1]).toMatchObject({
      systemPrompt: 'Be busy.',
      managerConfig: busy.managerConfig,
      sessions: [link('s2', 'm1', 2), link('s1')],
      isEditable: false,
    });
    expect(await db.getAgent('u', 'nobody')).toBeNull();
    expect(await db.getAgents('somebody else')).toEqual([]);
  });

  test('one session belongs to one agent only', async () => {
    await db.upsertAgent('u', agent('a', { sessions: [link('s')] }));
    await expect(db.upsertAgent('u', agent('b', { sessions: [link('s')] }))).rejects.toThrow();
    expect(await db.getAgents('u')).toHaveLength(1);
  });

  test('of a removed machine become unavailable, and its sessions are removed from agents and rooms', async () => {
    const member = (id: string, kivoSessionId: string) => ({
      id,
      roomId: 'r',
      payload: readRoomMember({
        id,
        principalType: 'agent',
        ownBinding: { agentIdentityId: id, kivoSessionId },
      }) as RoomMember,
    });
    await db.replaceAgents('u', [
      agent('here', { sessions: [link('s1')] }),
      agent('elsewhere', { machineId: 'm2', sessions: [link('s2'), link('s3', 'm2')] }),
    ]);
    await db.replaceRoomMembers('u', 'r', [member('a', 's1'), member('b', 's3')]);
    await db.markMachineAgentsUnavailable('u', 'm1');
    expect(await db.getAgent('u', 'here')).toMatchObject({
      availability: 'unavailable',
      systemPrompt: 'Be here.',
      sessions: [],
    });
    expect(await db.getAgent('u', 'elsewhere')).toMatchObject({
      availability: 'online',
      sessions: [link('s3', 'm2')],
    });
    expect(await db.getRoomMembers('u', 'r')).toEqual([member('b', 's3')]);
  });
});
