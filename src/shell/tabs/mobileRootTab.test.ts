import { expect, test } from 'vitest';
import {
  type MobileRootTab,
  mobileRootTabHref,
  mobileRootTabs,
  resolveMobileRootTabNavigation,
} from '@/shell/tabs/mobileRootTab';

test.each<[stack: string[], from: MobileRootTab, to: MobileRootTab, step: object]>([
  [['index'], 'projects', 'rooms', { type: 'navigate' }],
  [['index', 'spaces/index'], 'rooms', 'agents', { type: 'replace' }],
  [['index', 'agents/index'], 'agents', 'projects', { type: 'dismiss', count: 1 }],
  [['index', 'project'], 'projects', 'projects', { type: 'none' }],
  [['index', 'project', 'spaces/index'], 'rooms', 'projects', { type: 'dismiss', count: 1 }],
  [
    ['index', 'spaces/index', 'scan', 'profile'],
    'settings',
    'projects',
    { type: 'dismiss', count: 3 },
  ],
  [['spaces/index'], 'rooms', 'projects', { type: 'replace' }],
])('on the stack %j, a change from %s to %s is done by %j', (stack, from, to, step) => {
  const state = { index: stack.length - 1, routes: stack.map((name) => ({ name })) };
  expect(resolveMobileRootTabNavigation(from, to, state)).toEqual(step);
});

test('each tab has the address at which the router finds its route', () => {
  const addresses = ['/(main)', '/(main)/spaces', '/(main)/agents', '/(main)/profile'];
  expect(mobileRootTabs.map(mobileRootTabHref)).toEqual(addresses);
});
