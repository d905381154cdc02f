/*
 * Checks that `findRoomLink` finds a room's link among blanks, Chinese text and punctuation, but
 * returns nothing if the link has an extra parameter or names no host.
 */
import { expect, test } from 'vitest';
import { roomAddress } from '@/rooms/roomNavigation';
import { findRoomLink } from './findRoomLink';

const LINK = roomAddress('r', 'x'.repeat(32));

test.each([
  ['alone, with blanks', ` ${LINK}\n`, 'r'],
  ['amid Chinese', `快加入${LINK}，一起聊。安装：https://example.com/install.md`, 'r'],
  ['at the end of a sentence', `Come in (${LINK}).`, 'r'],
  ['with something behind it', `${LINK}&from=x`, undefined],
  ['to nowhere', 'https://', undefined],
])('a link %s', (_, text, roomId) => {
  expect(findRoomLink(text)?.roomId).toBe(roomId);
});
