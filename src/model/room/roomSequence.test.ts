import { expect, it } from 'vitest';
import type { RoomMessage } from '@/model/room/room';
import {
  compareRoomSequence,
  incrementRoomSequence,
  maxRoomSequence,
  mergeRoomMessages,
  shouldReportRoomRead,
} from '@/model/room/roomSequence';

it.each([
  ['10', '9', 1],
  ['007', '7', 0],
  ['', '0', 0],
  ['9007199254740992', '9007199254740993', -1],
  ['18446744073709551617', '18446744073709551616', 1],
])('compares %s with %s', (a, b, expected) => {
  expect(compareRoomSequence(a, b)).toBe(expected);
});

it('counts exactly, even above the largest safe number', () => {
  expect(incrementRoomSequence('18446744073709551615')).toBe('18446744073709551616');
  expect(incrementRoomSequence('099')).toBe('100');
  expect(maxRoomSequence('007', '7')).toBe('007');
});

it.each(['0x10', '-1', '1.5', ' 1', 'x'])('refuses %j', (sequence) => {
  expect(() => compareRoomSequence(sequence, '1')).toThrow(RangeError);
});

it('merges messages by id and sorts 9 before 10', () => {
  const message = (id: string, sequence: string, text = '') =>
    ({ id, sequence, text }) as RoomMessage;
  const current = [message('a', '2'), message('b', '9')];
  const merged = mergeRoomMessages(current, [message('a', '10', 'new'), message('c', '9')]);
  expect(merged.map(({ id, text }) => id + text)).toEqual(['b', 'c', 'anew']);
  expect(current.map(({ id }) => id)).toEqual(['a', 'b']);
});

it('reports a read mark only if it has moved, or for another room', () => {
  const last = { scope: 'r1', sequence: '9' };
  expect(shouldReportRoomRead(last, 'r1', '9')).toBe(false);
  expect(shouldReportRoomRead(last, 'r1', '10')).toBe(true);
  expect(shouldReportRoomRead(last, 'r2', '1')).toBe(true);
});
