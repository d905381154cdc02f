import { useSyncExternalStore } from 'react';
import {
  getDesktopDraftReferences,
  sanitizeDesktopRecoveryHref,
  showsSession,
} from '@/desktop/window/place/recoveryHref';
import {
  createDesktopShellSnapshot,
  type DesktopShellNavigation,
  type DesktopShellPanels,
  type DesktopShellSnapshot,
  type DesktopSidebarSection,
  READING_KEY,
  readDesktopShellSnapshot,
  readFileWidth,
  readNavigation,
  readNavigationWidth,
  readPosition,
  readScrollOffset,
  readSplitWidth,
  storableNavigation,
} from '@/desktop/window/windowState/snapshot';
import { createListeners } from '@/model/screen/eventBus';
import { type WindowStorage, windowStorage } from '@/platform/windowStorage';
import type { ChatScrollPosition } from '@/storage/documents/scrollPositions';

export interface DesktopReadingTarget {
  kind: 'room' | 'session';
  id: string;
}

export type DesktopSplitPanel = 'agentNavigationWidth' | 'roomSplitWidth';

const SAVE_AFTER_MS = 250;
const KEPT_POSITIONS = 500;

const readingKey = ({ kind, id }: DesktopReadingTarget): string => `${kind}:${id}`;

/** Whether two offsets differ by less than a pixel. Such scrolling is ignored. */
const isNear = (one: number, other: number): boolean => Math.abs(one - other) < 1;

/**
 * The layout and last place of each account's window. If nobody is signed in, the account id is
 * empty, and nothing is stored. Scroll offsets are stored when scrolling pauses, and listeners are
 * not called for them. Everything else is stored at once.
 */
export class DesktopShellWindowStateStore {
  private readonly snapshots = new Map<string, DesktopShellSnapshot>();
  private readonly saves = new Map<string, ReturnType<typeof setTimeout>>();
  private readonly changed = createListeners();

  constructor(private readonly storage: () => WindowStorage | null) {}

  subscribe = this.changed.subscribe;

  get(accountId: string): DesktopShellSnapshot {
    const known = this.snapshots.get(accountId);
    if (known) return known;
    const snapshot = this.load(accountId) ?? createDesktopShellSnapshot(accountId);
    this.snapshots.set(accountId, snapshot);
    return snapshot;
  }

  /** Remembers the open page for the next start. Returns false if this page must not be reopened. */
  recordLocation(accountId: string, href: string): boolean {
    const place = sanitizeDesktopRecoveryHref(href);
    if (!accountId || !place) return false;
    if (place !== this.get(accountId).href) this.setPlace(accountId, place);
    return true;
  }

  /** Called when the page does not exist any more, so that the next start does not open it. */
  forgetLocation(accountId: string, href: string): void {
    const known = this.get(accountId).href;
    if (known && known === sanitizeDesktopRecoveryHref(href)) this.setPlace(accountId, null);
  }

  forgetSession(accountId: string, sessionId: string): void {
    if (showsSession(this.get(accountId).href, sessionId)) this.setPlace(accountId, null);
  }

  updateNavigation(
    accountId: string,
    update: (navigation: DesktopShellNavigation) => DesktopShellNavigation,
  ): void {
    if (!accountId) return;
    const snapshot = this.get(accountId);
    const navigation = update(snapshot.navigation);
    if (navigation === snapshot.navigation) return;
    if (!readNavigation(storableNavigation(navigation))) {
      throw new Error('Invalid Desktop navigation state');
    }
    this.commit({ ...snapshot, navigation });
  }

  setProjectExpanded(accountId: string, projectKey: string, expanded: boolean): void {
    const chosen = { [projectKey]: expanded };
    this.updateNavigation(accountId, (navigation) => ({
      ...navigation,
      expandedKeys: { ...navigation.expandedKeys, ...chosen },
      projectExpansionOverrides: { ...navigation.projectExpansionOverrides, ...chosen },
    }));
  }

  setSectionExpanded(accountId: string, section: DesktopSidebarSection, open: boolean): void {
    this.updateNavigation(accountId, (navigation) => ({
      ...navigation,
      [`${section}Open`]: open,
      sectionOverrides: { ...navigation.sectionOverrides, [section]: open },
    }));
  }

  recordNavigationScroll(accountId: string, offset: number): void {
    const snapshot = this.get(accountId);
    const { navigation } = snapshot;
    if (!accountId || readScrollOffset(offset) === undefined) return;
    if (isNear(offset, navigation.scrollOffset)) return;
    this.saveLater({ ...snapshot, navigation: { ...navigation, scrollOffset: offset } });
  }

  setFilePanelWidth(accountId: string, width: number): void {
    if (readFileWidth(width) !== undefined) this.setPanel(accountId, 'fileWidth', width);
  }

  /** Null restores the automatic width. */
  setSplitWidth(accountId: string, panel: DesktopSplitPanel, width: number | null): void {
    if (width === null || readSplitWidth(width) !== undefined) {
      this.setPanel(accountId, panel, width);
    }
  }

  setNavigationWidth(accountId: string, width: number): void {
    if (readNavigationWidth(width) !== undefined) {
      this.setPanel(accountId, 'navigationWidth', width);
    }
  }

  getReadingPosition(accountId: string, target: DesktopReadingTarget): ChatScrollPosition | null {
    return this.get(accountId).readingPositions[readingKey(target)] ?? null;
  }

  setReadingPosition(
    accountId: string,
    target: DesktopReadingTarget,
    position: ChatScrollPosition,
  ): void {
    const key = readingKey(target);
    const read = readPosition(position);
    if (!accountId || !READING_KEY.test(key) || !read) return;
    const snapshot = this.get(accountId);
    const known = snapshot.readingPositions[key];
    const isSame =
      known &&
      isNear(known.scrollTop, read.scrollTop) &&
      isNear(known.distanceFromBottom, read.distanceFromBottom);
    if (isSame) return;
    this.saveLater({
      ...snapshot,
      readingPositions: { ...snapshot.readingPositions, [key]: read },
    });
  }

  /** Called when the window may be closing, so that the last scroll offsets are not lost. */
  flushPendingWrites(): void {
    for (const accountId of [...this.saves.keys()]) this.persist(this.get(accountId));
  }

  private load(accountId: string): DesktopShellSnapshot | null {
    if (!accountId) return null;
    try {
      const text = this.storage()?.getItem(keyOf(accountId));
      return text ? readDesktopShellSnapshot(text, accountId) : null;
    } catch {
      return null;
    }
  }

  private setPlace(accountId: string, href: string | null): void {
    const draftReferences = href ? getDesktopDraftReferences(href) : [];
    this.commit({ ...this.get(accountId), href, draftReferences });
  }

  private setPanel(accountId: string, panel: keyof DesktopShellPanels, width: number | null): void {
    const snapshot = this.get(accountId);
    if (!accountId || snapshot.panels[panel] === width) return;
    this.commit({ ...snapshot, panels: { ...snapshot.panels, [panel]: width } });
  }

  private saveLater(snapshot: DesktopShellSnapshot): void {
    const { accountId } = snapshot;
    this.snapshots.set(accountId, snapshot);
    clearTimeout(this.saves.get(accountId));
    const save = () => this.persist(this.get(accountId));
    this.saves.set(accountId, setTimeout(save, SAVE_AFTER_MS));
  }

  private commit(snapshot: DesktopShellSnapshot): void {
    this.persist(snapshot);
    this.changed.publish();
  }

  /** Keeps the snapshot in memory, and writes it to the storage if possible. */
  private persist(snapshot: DesktopShellSnapshot): void {
    const { accountId } = snapshot;
    clearTimeout(this.saves.get(accountId));
    this.saves.delete(accountId);
    const known = { ...snapshot, readingPositions: newest(snapshot.readingPositions) };
    this.snapshots.set(accountId, known);
    const stored = { ...known, navigation: storableNavigation(known.navigation) };
    try {
      this.storage()?.setItem(keyOf(accountId), JSON.stringify(stored));
    } catch {
      // The storage may be full. Then the snapshot stays in memory until the window closes.
    }
  }
}

const keyOf = (accountId: string): string =>
  `vantorel.desktop.windowState.v3:${encodeURIComponent(accountId)}`;

function newest(positions: DesktopShellSnapshot['readingPositions']) {
  const entries = Object.entries(positions);
  if (entries.length <= KEPT_POSITIONS) return positions;
  entries.sort(([, one], [, other]) => other.savedAt - one.savedAt);
  return Object.fromEntries(entries.slice(0, KEPT_POSITIONS));
}

export const desktopShellWindowState = new DesktopShellWindowStateStore(() =>
  windowStorage('local'),
);

if (typeof window !== 'undefined' && typeof document !== 'undefined') {
  const flush = () => desktopShellWindowState.flushPendingWrites();
  window.addEventListener('pagehide', flush);
  document.addEventListener('visibilitychange', () => document.hidden && flush());
}

/**
 * Returns a part of the account's window state, and redraws the component when it changes. `select` must
 * return a value of the snapshot itself: a new object at each call would redraw the component forever.
 */
export function useDesktopWindowState<Selected>(
  accountId: string,
  select: (snapshot: DesktopShellSnapshot) => Selected,
): Selected {
  return useSyncExternalStore(desktopShellWindowState.subscribe, () =>
    select(desktopShellWindowState.get(accountId)),
  );
}
