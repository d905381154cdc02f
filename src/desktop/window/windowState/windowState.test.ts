import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDesktopShellSnapshot } from './snapshot';
import { DesktopShellWindowStateStore } from './windowState';

const KEY = 'vantorel.desktop.windowState.v3:ada%20b';
const ACCOUNT = 'ada b';
const defaults = createDesktopShellSnapshot(ACCOUNT);

function openWindow(stored: Record<string, string> = {}) {
  const documents = new Map(Object.entries(stored));
  const setItem = vi.fn((key: string, text: string) => void documents.set(key, text));
  const storage = {
    getItem: (key: string) => documents.get(key) ?? null,
    setItem,
    removeItem: () => {},
  };
  const state = new DesktopShellWindowStateStore(() => storage);
  const reopened = () => new DesktopShellWindowStateStore(() => storage).get(ACCOUNT);
  return { state, setItem, reopened };
}

const readBack = (change: object) =>
  openWindow({ [KEY]: JSON.stringify({ ...defaults, href: '/machines', ...change }) }).reopened();

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the person’s choices are restored, but not sections that opened by themselves', () => {
  const { state, reopened } = openWindow();
  state.recordLocation(ACCOUNT, '/(main)/chat/s1');
  state.setSectionExpanded(ACCOUNT, 'agents', false);
  state.setProjectExpanded(ACCOUNT, 'm:/chosen', true);
  state.setNavigationWidth(ACCOUNT, 300);
  state.updateNavigation(ACCOUNT, (navigation) => ({
    ...navigation,
    roomsOpen: false,
    expandedKeys: { ...navigation.expandedKeys, 'm:/revealed': true },
    visibleSessionCounts: { 'm:/chosen': 10 },
  }));
  expect(reopened()).toMatchObject({
    href: '/chat/s1',
    draftReferences: [{ kind: 'session', sessionId: 's1' }],
    panels: { navigationWidth: 300 },
    navigation: { agentsOpen: false, roomsOpen: true, visibleSessionCounts: {} },
  });
  expect(reopened().navigation.expandedKeys).toEqual({ 'm:/chosen': true });
});

test.each([
  ['another version', { version: 2 }],
  ['another account', { accountId: 'bob' }],
  ['a sidebar too narrow', { panels: { fileWidth: null, navigationWidth: 219 } }],
  ['no file width', { panels: {} }],
  ['too large an offset', { navigation: { ...defaults.navigation, scrollOffset: 10_000_001 } }],
  [
    'a reading position of an unknown kind',
    { readingPositions: { 'file:a': { scrollTop: 1, distanceFromBottom: 1, savedAt: 1 } } },
  ],
  ['more text than a window writes', { extra: 'x'.repeat(262_144) }],
])('a record with %s is ignored', (_, change) => {
  expect(readBack(change)).toEqual(defaults);
});

test('if the stored place or a split width is invalid, everything else is still restored', () => {
  const panels = { fileWidth: 400, navigationWidth: 320, agentNavigationWidth: 239 };
  expect(readBack({ href: '/profile', panels })).toMatchObject({
    href: null,
    panels: { fileWidth: 400, navigationWidth: 320, agentNavigationWidth: null },
  });
});

test('a project whose key can’t be stored can still be opened, and everything else is stored', () => {
  const { state, reopened } = openWindow();
  state.setProjectExpanded(ACCOUNT, 'm:/a\tb', true);
  expect(state.get(ACCOUNT).navigation.expandedKeys).toEqual({ 'm:/a\tb': true });

  const many = Object.fromEntries(Array.from({ length: 2001 }, (_, i) => [`m:/${i}`, true]));
  state.updateNavigation(ACCOUNT, (before) => ({ ...before, projectExpansionOverrides: many }));
  state.setNavigationWidth(ACCOUNT, 300);
  expect(reopened().panels.navigationWidth).toBe(300);
  expect(Object.keys(reopened().navigation.expandedKeys)).toHaveLength(2000);
});

test('scroll offsets are stored when scrolling pauses or the window closes, without a redraw', () => {
  const { state, setItem, reopened } = openWindow();
  const redraw = vi.fn();
  state.subscribe(redraw);
  const at = (scrollTop: number, savedAt: number) =>
    state.setReadingPosition(
      ACCOUNT,
      { kind: 'session', id: 's1' },
      { scrollTop, distanceFromBottom: 0, savedAt },
    );

  state.recordNavigationScroll(ACCOUNT, 100);
  vi.advanceTimersByTime(200);
  state.recordNavigationScroll(ACCOUNT, 120);
  vi.advanceTimersByTime(249);
  expect(setItem).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  state.recordNavigationScroll(ACCOUNT, 120.4);
  vi.advanceTimersByTime(1000);
  expect(setItem).toHaveBeenCalledTimes(1);

  at(50, 1);
  at(50.5, 2);
  state.flushPendingWrites();
  vi.advanceTimersByTime(1000);
  expect(setItem).toHaveBeenCalledTimes(2);
  expect(redraw).not.toHaveBeenCalled();
  expect(reopened()).toMatchObject({
    navigation: { scrollOffset: 120 },
    readingPositions: { 'session:s1': { scrollTop: 50, savedAt: 1 } },
  });
});

test('the 500 newest reading positions are kept', () => {
  const { state, reopened } = openWindow();
  for (let i = 0; i <= 500; i++) {
    const position = { scrollTop: 1, distanceFromBottom: 1, savedAt: i };
    state.setReadingPosition(ACCOUNT, { kind: 'room', id: `r${i}` }, position);
  }
  state.flushPendingWrites();
  const kept = reopened().readingPositions;
  expect(Object.keys(kept)).toHaveLength(500);
  expect(kept['room:r0']).toBeUndefined();
});

test('a deleted session is not reopened; its id is compared as a whole', () => {
  const { state } = openWindow();
  state.recordLocation(ACCOUNT, '/chat/s10');
  state.forgetSession(ACCOUNT, 's1');
  expect(state.get(ACCOUNT).href).toBe('/chat/s10');
  state.forgetSession(ACCOUNT, 's10');
  expect(state.get(ACCOUNT)).toMatchObject({ href: null, draftReferences: [] });
});

test('the window state works while nobody is signed in, and with a broken storage', () => {
  const broken = () => {
    throw new Error('locked');
  };
  const state = new DesktopShellWindowStateStore(broken);
  state.setNavigationWidth('', 300);
  expect(state.get('')).toEqual(createDesktopShellSnapshot(''));
  state.setNavigationWidth(ACCOUNT, 300);
  state.setNavigationWidth(ACCOUNT, 321);
  expect(state.get(ACCOUNT).panels.navigationWidth).toBe(300);
  const outside = { ...defaults.navigation, scrollOffset: -1 };
  expect(() => state.updateNavigation(ACCOUNT, () => outside)).toThrow('Invalid Desktop');
});
