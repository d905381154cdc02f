import { expect, test } from 'vitest';
import { getOfficialRoomLinkNavigationTarget } from './roomNavigation';

const ROOM = 'https://app.vantorel.example/spaces/room_1';
const invite = 'a'.repeat(43);
const workspace = { pathname: '/(main)/room-workspace', params: { roomId: 'room_1' } };

test.each([
  [ROOM, workspace],
  ['https://app.vantorel.example:443/spaces/room%5F1', workspace],
  [
    `${ROOM}?invite=${invite}`,
    { pathname: '/(main)/room-join', params: { roomId: 'room_1', invite } },
  ],
  [`${ROOM}?invite=${invite}&from=chat`, null],
  [`${ROOM}#top`, null],
  [`${ROOM}.json`, null],
  ['https://app.vantorel.example:8443/spaces/room_1', null],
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
