import {
  type DesktopDraftReference,
  getDesktopDraftReferences,
  sanitizeDesktopRecoveryHref,
} from '@/desktop/window/place/recoveryHref';
import {
  DESKTOP_SIDEBAR_MAX_WIDTH,
  DESKTOP_SIDEBAR_MIN_WIDTH,
} from '@/desktop/window/sidebarWidth';
import * as read from '@/model/read/fields';
import { isRecord } from '@/model/value/isRecord';
import type { ChatScrollPosition, ReadingPlace } from '@/storage/documents/scrollPositions';

export type DesktopSidebarSection = 'projects' | 'rooms' | 'agents';

export const DESKTOP_SECTION_DEFAULT_OPEN = { projects: true, rooms: true, agents: true } as const;

type ByProjectKey<Value> = Readonly<Record<string, Value>>;

export interface DesktopShellNavigation {
  sidebarVisible: boolean;
  projectsOpen: boolean;
  roomsOpen: boolean;
  agentsOpen: boolean;
  machinesOpen: boolean;
  expandedKeys: ByProjectKey<boolean>;
  /**
   * What the person has opened or closed: sections here, projects in the next field. The next start
   * restores only these choices, not what opened by itself.
   */
  sectionOverrides: Readonly<Partial<Record<DesktopSidebarSection, boolean>>>;
  projectExpansionOverrides: ByProjectKey<boolean>;
  visibleSessionCounts: ByProjectKey<number>;
  scrollOffset: number;
}

/** Widths in pixels. Null means that the width depends on the window. */
export interface DesktopShellPanels {
  fileWidth: number | null;
  navigationWidth?: number | null;
  agentNavigationWidth?: number | null;
  roomSplitWidth?: number | null;
}

/** The layout and last place of one account's window. Never changed in place. */
export interface DesktopShellSnapshot {
  version: 3;
  accountId: string;
  href: string | null;
  draftReferences: readonly DesktopDraftReference[];
  panels: DesktopShellPanels;
  readingPositions: Readonly<Record<string, ChatScrollPosition>>;
  navigation: DesktopShellNavigation;
}

export const createDesktopShellSnapshot = (accountId: string): DesktopShellSnapshot => ({
  version: 3,
  accountId,
  href: null,
  draftReferences: [],
  panels: { fileWidth: null },
  readingPositions: {},
  navigation: {
    sidebarVisible: true,
    projectsOpen: DESKTOP_SECTION_DEFAULT_OPEN.projects,
    roomsOpen: DESKTOP_SECTION_DEFAULT_OPEN.rooms,
    agentsOpen: DESKTOP_SECTION_DEFAULT_OPEN.agents,
    machinesOpen: false,
    sectionOverrides: {},
    expandedKeys: {},
    projectExpansionOverrides: {},
    visibleSessionCounts: {},
    scrollOffset: 0,
  },
});

const numberWithin =
  (least: number, most: number): read.Reader<number> =>
  (value) =>
    typeof value === 'number' && value >= least && value <= most ? value : undefined;

export const readFileWidth = numberWithin(Number.MIN_VALUE, 100_000);
export const readNavigationWidth = numberWithin(
  DESKTOP_SIDEBAR_MIN_WIDTH,
  DESKTOP_SIDEBAR_MAX_WIDTH,
);
export const readSplitWidth = numberWithin(240, 10_000);
export const readScrollOffset = numberWithin(0, 10_000_000);

const length = read.needed(numberWithin(0, Number.MAX_VALUE));
export const readPosition = read.record<ChatScrollPosition>({
  scrollTop: length,
  distanceFromBottom: length,
  place: read.record<ReadingPlace>({ messageId: read.id, top: read.needed(read.number) }),
  savedAt: length,
});

const PROJECT_KEY = /^[^\0-\x1f\x7f]{1,4096}$/;
export const READING_KEY = /^(room|session):[^\0-\x1f\x7f]{1,4096}$/;
const MOST_KEYS = 2000;

/** Reads an object with many entries. Rejects the whole object if one entry is unreadable. */
const entriesOf =
  <Value>(key: RegExp, most: number, readValue: read.Reader<Value>) =>
  (value: unknown): Record<string, Value> | undefined => {
    if (!isRecord(value)) return undefined;
    const entries = Object.entries(value).map(([name, item]) => [name, readValue(item)] as const);
    const isWhole = entries.every(([name, item]) => key.test(name) && item !== undefined);
    if (!isWhole || entries.length > most) return undefined;
    return Object.fromEntries(entries) as Record<string, Value>;
  };

const flags = entriesOf(PROJECT_KEY, MOST_KEYS, read.flag);
const counts = entriesOf(PROJECT_KEY, MOST_KEYS, (value) =>
  Number.isSafeInteger(value) ? numberWithin(1, 100_000)(value) : undefined,
);
const readingPositions = entriesOf(READING_KEY, 1000, readPosition);

/** Like `reader`, but returns the fallback if the field is missing. */
const orAbsent = <Value>(reader: read.Reader<Value>, fallback: Value) =>
  read.needed((value) => (value === undefined ? fallback : reader(value)));

const readOverrides = read.recordOrEmpty<DesktopShellNavigation['sectionOverrides']>({
  projects: read.flag,
  rooms: read.flag,
  agents: read.flag,
});

export const readNavigation = read.record<DesktopShellNavigation>({
  sidebarVisible: orAbsent(read.flag, true),
  projectsOpen: read.needed(read.flag),
  roomsOpen: read.needed(read.flag),
  agentsOpen: read.needed(read.flag),
  machinesOpen: read.needed(read.flag),
  sectionOverrides: readOverrides,
  expandedKeys: read.needed(flags),
  projectExpansionOverrides: orAbsent(flags, {}),
  visibleSessionCounts: read.needed(counts),
  scrollOffset: read.needed(readScrollOffset),
});

const readPanels = read.record<DesktopShellPanels>({
  fileWidth: read.needed(read.nullable(readFileWidth)),
  navigationWidth: orAbsent(read.nullable(readNavigationWidth), null),
  agentNavigationWidth: read.orNull(readSplitWidth),
  roomSplitWidth: read.orNull(readSplitWidth),
});

const readStored = read.record<DesktopShellSnapshot>({
  version: read.needed(read.oneOf(3)),
  accountId: read.id,
  href: (value) => sanitizeDesktopRecoveryHref(read.text(value)),
  // Not read from the record, but derived from `href` below.
  draftReferences: () => [],
  panels: read.needed(readPanels),
  readingPositions: read.needed(readingPositions),
  navigation: read.needed(readNavigation),
});

/** Returns null if a required part is invalid: the rest would be a layout that the person has never seen. */
export function readDesktopShellSnapshot(
  text: string,
  accountId: string,
): DesktopShellSnapshot | null {
  // A window never writes so much. The record is damaged, and parsing it would delay the start.
  if (text.length > 262_144) return null;
  const stored = readStored(JSON.parse(text));
  if (stored?.accountId !== accountId) return null;
  const { sectionOverrides, projectExpansionOverrides } = stored.navigation;
  const isOpen = { ...DESKTOP_SECTION_DEFAULT_OPEN, ...sectionOverrides };
  return {
    ...stored,
    draftReferences: stored.href ? getDesktopDraftReferences(stored.href) : [],
    navigation: {
      ...stored.navigation,
      projectsOpen: isOpen.projects,
      roomsOpen: isOpen.rooms,
      agentsOpen: isOpen.agents,
      expandedKeys: projectExpansionOverrides,
      visibleSessionCounts: {},
    },
  };
}

const storableKeys = <Value>(entries: ByProjectKey<Value>): ByProjectKey<Value> =>
  Object.fromEntries(
    Object.entries(entries)
      .filter(([key]) => PROJECT_KEY.test(key))
      .slice(-MOST_KEYS),
  );

/** Leaves out project keys that can't be stored: keys with control characters, and those beyond the limit. */
export const storableNavigation = (navigation: DesktopShellNavigation): DesktopShellNavigation => ({
  ...navigation,
  expandedKeys: storableKeys(navigation.expandedKeys),
  projectExpansionOverrides: storableKeys(navigation.projectExpansionOverrides),
  visibleSessionCounts: storableKeys(navigation.visibleSessionCounts),
});
