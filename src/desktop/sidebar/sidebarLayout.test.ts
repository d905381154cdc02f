import { expect, test } from 'vitest';
import { createDesktopShellSnapshot } from '@/desktop/window/windowState/snapshot';
import {
  DesktopNavigationScrollRestoration,
  isDesktopNavigationResizeClamp,
} from './place/navigationScroll';
import {
  initializeDesktopProjectExpansion,
  isDesktopProjectExpanded,
} from './projects/projectExpansion';
import { DesktopSidebarProjectReveal } from './projects/projectReveal';
import { revealProject } from './projects/revealProject';
import type { SidebarProjectBranch } from './sidebarTree';

test.each([
  ['the end of a list that has shrunk', [400, 900, 1000, 600], true],
  ['a scroll near the end', [400, 401, 1000, 600], false],
  ['a scroll elsewhere', [200, 900, 1000, 600], false],
  ['a list without height', [0, 900, 0, 0], false],
] as const)(
  'whether a resize alone has moved the list: %s',
  (_, [offset, saved, content, viewport], isClamp) => {
    expect(isDesktopNavigationResizeClamp(offset, saved, content, viewport)).toBe(isClamp);
  },
);

test('the saved scroll offset is restored when the lists are loaded and measured, and again after a resize', () => {
  const scroll = new DesktopNavigationScrollRestoration('me', false);
  scroll.markContentMeasured('me');
  scroll.markViewportMeasured('me', 600);
  expect([scroll.takeOffset('me', 90), scroll.acceptsScroll('me')]).toEqual([null, false]);
  scroll.update('me', true);
  expect(scroll.takeOffset('me', 90)).toBeNull();
  scroll.markContentMeasured('me');
  expect([scroll.takeOffset('other', 90), scroll.takeOffset('me', 90)]).toEqual([null, 90]);
  expect([scroll.takeOffset('me', 90), scroll.acceptsScroll('me')]).toEqual([null, true]);

  scroll.beginViewportResize('me');
  expect([scroll.takeOffset('me', 90), scroll.acceptsScroll('me')]).toEqual([null, false]);
  scroll.endViewportResize('me');
  expect(scroll.takeOffset('me', 90)).toBe(90);
  scroll.markViewportMeasured('me', 500);
  expect(scroll.takeOffset('me', 90)).toBe(90);
  scroll.update('other', true);
  expect([scroll.takeOffset('other', 5), scroll.acceptsScroll('me')]).toEqual([null, false]);
  scroll.markPersonScrolled('me');
  expect(scroll.acceptsScroll('other')).toBe(false);
  scroll.markPersonScrolled('other');
  expect(scroll.acceptsScroll('other')).toBe(true);
});

// Each step: the path, its project, whether the project is listed, and whether the sidebar opens the project.
test.each([
  ['the page at the start', [['/chat/a', 'P', true, false]]],
  [
    'the redirect from the root page',
    [
      ['/(main)', null, true, false],
      ['/chat/a', 'P', true, false],
    ],
  ],
  [
    'another chat, once',
    [
      ['/chat/a', 'P', true, false],
      ['/chat/b', 'Q', true, true],
      ['/chat/b', 'Q', true, false],
    ],
  ],
  [
    'a project that is listed later',
    [
      ['/chat/a', 'P', true, false],
      ['/chat/b', 'Q', false, false],
      ['/chat/b', 'Q', true, true],
    ],
  ],
  [
    'a session that is listed late',
    [
      ['/chat/a', 'P', true, false],
      ['/chat/b', null, false, false],
      ['/chat/b', 'Q', true, true],
    ],
  ],
  [
    'a session that moves to another project',
    [
      ['/chat/a', 'P', true, false],
      ['/chat/a', 'Q', true, true],
    ],
  ],
] as const)('when the sidebar opens the active project: %s', (_, steps) => {
  const reveal = new DesktopSidebarProjectReveal();
  for (const [path, key, isKnown, isDue] of steps) {
    expect(reveal.take('me', path, key, isKnown)).toBe(isDue);
  }
});

const branches = (...keys: string[]) =>
  keys.map((key) => ({ project: { key } }) as SidebarProjectBranch);
const projects = (...keys: string[]) => keys.map((key) => ({ key }));

test('one or two projects start open and stay open when a third is added, which starts closed', () => {
  expect([2, 3].map((count) => isDesktopProjectExpanded({}, 'a', count))).toEqual([true, false]);
  const two = initializeDesktopProjectExpansion({}, projects('a', 'b'), true);
  expect(initializeDesktopProjectExpansion(two, projects('a', 'b'), true)).toBe(two);
  expect(initializeDesktopProjectExpansion(two, projects('a', 'b', 'c'), true)).toEqual({
    a: true,
    b: true,
    c: false,
  });
});

test.each([
  ['opens', {}, true],
  ['stays closed if the person has closed it', { b: false }, false],
])('the project of the conversation that opens at the start %s', (_, chosen, isOpen) => {
  const { navigation } = createDesktopShellSnapshot('me');
  const stored = { ...navigation, expandedKeys: chosen, projectExpansionOverrides: chosen };
  // The root page has no project. It redirects to the conversation.
  const shown = { branches: branches('a', 'b', 'c'), ready: true, projectKey: null };
  const atRoot = revealProject(stored, { ...shown, session: null });
  const { expandedKeys } = revealProject(atRoot, {
    ...shown,
    session: { projectKey: 'b', index: 0 },
  });
  expect(expandedKeys).toEqual({ a: false, b: isOpen, c: false });
});

test('the 8th session of a revealed project is listed, and revealing it again changes nothing', () => {
  const { navigation } = createDesktopShellSnapshot('me');
  const place = { projectKey: 'a', session: { projectKey: 'a', index: 7 } };
  const shown = { branches: branches('a', 'b', 'c'), ready: true, ...place };
  const revealed = revealProject(navigation, shown);
  expect(revealed.expandedKeys).toEqual({ a: true, b: false, c: false });
  expect(revealed.visibleSessionCounts).toEqual({ a: 8 });
  expect(revealProject(revealed, shown)).toBe(revealed);
});
