import { expect, test } from 'vitest';
import { sanitizeAuthRedirect } from '@/service/sign-in/authRedirect';

const invitation = `/spaces/r1?invite=${'i'.repeat(32)}`;

test.each([
  [invitation, invitation],
  ['/(main)', '/(main)'],
  ['/(main)/chat/s_1-a', '/(main)/chat/s_1-a'],
  [' /account-security ', '/account-security'],
  ['/authorize/12345678', '/authorize/12345678'],
  [['/spaces/r1', '/settings'], '/spaces/r1'],
  ['/machine-invites/0123456789abcdef', '/machine-invites/0123456789abcdef'],
])('a sign-in may lead to %j', (redirect, target) => {
  expect(sanitizeAuthRedirect(redirect, '/')).toBe(target);
});

test.each([
  '/(main)/chat/s1?x=1',
  '/(main)/chat/s1#x',
  '/(main)//evil.example',
  'https://evil.example',
  '//evil.example',
  '/spaces/a\\b',
  invitation.slice(0, -1),
  `${invitation}&x=1`,
  `${invitation}#x`,
  '/settings',
  '/authorize/123',
  7,
  undefined,
  [],
])('a sign-in leads to the fallback instead of %j', (redirect) => {
  expect(sanitizeAuthRedirect(redirect, '/')).toBe('/');
});
