/*
 * Checks which addresses may be stored, in what form, and which conversations they name.
 */
import { expect, test } from 'vitest';
import {
  getDesktopDraftReferences,
  normalizeDesktopPathname,
  sanitizeDesktopRecoveryHref,
  showsSession,
} from './recoveryHref';

// The group is cut only before a slash or the end, so "/(mainx)" stays whole.
test.each([
  ['/(main)', '/'],
  ['/(main)/', '/'],
  ['/(main)/chat/a/', '/chat/a'],
  ['/(mainx)', '/(mainx)'],
])('%s is the workspace path %s', (path, normalized) => {
  expect(normalizeDesktopPathname(path)).toBe(normalized);
});

// Fragments and unlisted parameters are dropped, and the query is encoded anew, which turns %20
// into a plus sign. Only the exact id "new" is barred, so "newer" passes.
test.each([
  ['/(main)/chat/abc#x', '/chat/abc'],
  ['/chat/a.b_c~d-e', '/chat/a.b_c~d-e'],
  [
    '/project?machineId=mac&workDir=%2Fhome%2Fu%20x',
    '/project?machineId=mac&workDir=%2Fhome%2Fu+x',
  ],
  ['/project?machineId=mac&workDir=/项目', '/project?machineId=mac&workDir=%2F%E9%A1%B9%E7%9B%AE'],
  ['/room-workspace?roomId=r1&token=x&foo=1', '/room-workspace?roomId=r1'],
  ['/agents/newer?contextRoomId=r1', '/agents/newer?contextRoomId=r1'],
])('%s is remembered as %s', (href, kept) => {
  expect(sanitizeDesktopRecoveryHref(href)).toBe(kept);
});

// The last two rows lie one past a limit: an id of 192 characters where 191 fit, and an address of
// 10 + 4087 = 4097 where 4096 fit.
test.each([
  null,
  ' ',
  'chat/a',
  '//chat/a',
  '/profile',
  '/(main)/profile?x=1',
  '/chat/login',
  '/chat/a/../b',
  '/chat/..',
  '/chat/a/preview',
  '/chat/a%2Fb',
  '/agents/new',
  '/spaces/invite',
  '/project?machineId=mac',
  '/room-workspace?roomId=r1&roomId=r2',
  '/room-workspace?roomId=a%20b',
  `/chat/${'a'.repeat(192)}`,
  `/machines?${'a'.repeat(4087)}`,
])('%s must not be reopened', (href) => {
  expect(sanitizeDesktopRecoveryHref(href)).toBeNull();
});

test('the open conversations are found from the address alone', () => {
  expect(getDesktopDraftReferences('/room-workspace?roomId=r1&scopedAgentSessionId=s1')).toEqual([
    { kind: 'room', roomId: 'r1' },
    { kind: 'session', sessionId: 's1', roomId: 'r1' },
  ]);
  // Ids are compared whole, so "s1" does not match as the beginning of "s10".
  expect(showsSession('/chat/s10', 's10')).toBe(true);
  expect(showsSession('/chat/s10', 's1')).toBe(false);
});
