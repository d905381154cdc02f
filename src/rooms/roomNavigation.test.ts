import { expect, test } from 'vitest';
import {
  getActiveRoomNavigationId,
  getOfficialRoomLinkNavigationTarget,
  roomAddress,
} from './roomNavigation';

const ROOM = 'https://vantorel.example/spaces/room_1';
const invite = 'a'.repeat(43);
const workspace = { pathname: '/(main)/room-workspace', params: { roomId: 'room_1' } };

test.each([
  [ROOM, workspace],
  ['https://vantorel.example:443/spaces/room%5F1', workspace],
  [
    roomAddress('room_1', invite),
    { pathname: '/(main)/room-join', params: { roomId: 'room_1', invite } },
  ],
  [`${ROOM}?invite=${invite}&from=chat`, null],
  [`${ROOM}?invite=${'a'.repeat(31)}`, null],
  [`${ROOM}?invite=`, null],
  [`${ROOM}#top`, null],
  [`${ROOM}/`, null],
  [`${ROOM}%2Fx`, null],
  [ROOM.replace('https:', 'http:'), null],
  [ROOM.replace('.example', '.example.org'), null],
  [roomAddress('r'.repeat(192)), null],
  [roomAddress('details'), null],
  [`${ROOM}.json`, null],
  ['https://vantorel.example:8443/spaces/room_1', null],
  ['http://localhost/spaces/room_1', null],
])('on the phone %s leads to %j', (url, target) => {
  const phone = { platform: 'android', desktopControlSurface: false } as const;
  expect(getOfficialRoomLinkNavigationTarget({ url, ...phone })).toEqual(target);
});

test.each([
  [true, workspace],
  [false, '/spaces/room_1'],
])('on the web, desktop %s, a room opens as %j', (desktopControlSurface, target) => {
  expect(
    getOfficialRoomLinkNavigationTarget({ url: ROOM, platform: 'web', desktopControlSurface }),
  ).toEqual(target);
});

test.each([
  ['/room-workspace', 'r1', 'r1'],
  ['/spaces/details', ['r1', 'r2'], 'r1'],
  ['/spaces/details', undefined, null],
  ['/spaces/agent-settings-mode', '', null],
  ['/spaces/a%20b', undefined, 'a b'],
  ['/spaces/a%', undefined, 'a%'],
  ['/spaces/a/b', undefined, null],
  ['/room-join', 'r1', null],
])('%s with the parameter %j shows the room %j', (pathname, roomId, shown) => {
  expect(getActiveRoomNavigationId({ pathname, roomId })).toBe(shown);
});
