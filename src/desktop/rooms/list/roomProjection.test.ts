import { expect, test, vi } from 'vitest';
import {
  publishRoomLocalRead,
  publishRoomReplicaRevision,
  subscribeRoomEvents,
} from '@/model/room/roomEvents';
import { startDesktopRoomProjection } from './roomProjection';

function start() {
  const answers: { resolve(value: string): void; reject(error: unknown): void }[] = [];
  const ports = {
    isCurrent: vi.fn(() => true),
    readSnapshot: vi.fn(
      () => new Promise<string>((resolve, reject) => answers.push({ resolve, reject })),
    ),
    publish: vi.fn(),
    subscribe: subscribeRoomEvents,
    onError: vi.fn(),
  };
  const stop = startDesktopRoomProjection(ports);
  return {
    ...ports,
    answers,
    stop,
    read: (count: number) => vi.waitFor(() => expect(answers).toHaveLength(count)),
  };
}

test('three revisions during a slow read cause one more read, and only its list is published', async () => {
  const { answers, read, publish, readSnapshot, stop } = start();
  await read(1);
  for (const room of ['a', 'b', null]) publishRoomReplicaRevision(room, ['messages']);
  answers[0]?.resolve('old');
  await read(2);
  answers[1]?.resolve('new');
  await vi.waitFor(() => expect(publish.mock.calls).toEqual([['new']]));
  publishRoomLocalRead('a', '1');
  await new Promise(setImmediate);
  expect(readSnapshot).toHaveBeenCalledTimes(2);
  stop();
  publishRoomReplicaRevision(null, []);
  await new Promise(setImmediate);
  expect(readSnapshot).toHaveBeenCalledTimes(2);
});

test.each(['a sign-out', 'the end of the projection'])(
  'a read that fails after %s is not reported',
  async (event) => {
    const { answers, read, isCurrent, onError, stop } = start();
    await read(1);
    if (event !== 'a sign-out') stop();
    else isCurrent.mockReturnValue(false);
    answers[0]?.reject(new Error('gone'));
    await new Promise(setImmediate);
    expect(onError).not.toHaveBeenCalled();
  },
);
