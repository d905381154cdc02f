import { expect, test } from 'vitest';
import { roomAuthRedirectPathname, roomIdFromWebPathname } from '@/model/room/roomPaths';

test.each([
  ['/spaces/room_1-a', 'room_1-a'],
  ['/spaces/room_1/', 'room_1'],
  [`/spaces/${'a'.repeat(129)}`, null],
  ['/spaces/a/b', null],
  ['/spaces/a?invite=x', null],
  ['/spaces/a.b', null],
  ['//x.example/spaces/a', null],
])(
  '%s is the address of the room %s, and a sign-in returns only to the address of a room',
  (path, roomId) => {
    expect(roomIdFromWebPathname(path)).toBe(roomId);
    expect(roomAuthRedirectPathname('/(main)', path)).toBe(roomId ? path : '/(main)');
  },
);
