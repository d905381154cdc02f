/*
 * Remembers the last root tab of each account, in memory and as one JSON text in the key-value
 * storage. Reads are synchronous and answer from memory, into which the hydration merges the
 * stored tabs. Until then a new choice is not written, because it would replace the stored tabs of
 * other accounts.
 */
import * as keyValue from '@/platform/keyValue';

export const mobileRootTabs = ['projects', 'rooms', 'agents', 'settings'] as const;
export type MobileRootTab = (typeof mobileRootTabs)[number];

const KEY = 'vantorel:lastMobileRootTabByAccount';
const DEFAULT_TAB: MobileRootTab = 'rooms';

/** By account id. A tab remembered before the stored ones are loaded wins over its stored twin. */
let tabs: Record<string, MobileRootTab> = {};
let loaded = false;

const isTab = (value: unknown): value is MobileRootTab =>
  mobileRootTabs.includes(value as MobileRootTab);

function readTabs(text: string | null): Record<string, MobileRootTab> {
  try {
    const stored: unknown = JSON.parse(text ?? '{}');
    if (typeof stored !== 'object' || stored === null) return {};
    // Drops entries whose tab is not in the list: of {"a":"rooms","b":"chat"} only "a" remains.
    return Object.fromEntries(
      Object.entries(stored).filter((entry): entry is [string, MobileRootTab] => isTab(entry[1])),
    );
  } catch {
    return {};
  }
}

const persist = () => keyValue.setItem(KEY, JSON.stringify(tabs)).catch(() => {});

export async function hydrateMobileRootTabPreference(): Promise<void> {
  if (loaded) return;
  const stored = readTabs(await keyValue.getItem(KEY).catch(() => null));
  // Must be determined before the merge, after which stored entries would count too. Early choices
  // were not written when they were made, so they are written now.
  const early = Object.keys(tabs).length > 0;
  tabs = { ...stored, ...tabs };
  loaded = true;
  if (early) await persist();
}

export function getPreferredMobileRootTab(accountId: string | undefined): MobileRootTab {
  return (accountId && tabs[accountId]) || DEFAULT_TAB;
}

export function rememberMobileRootTab(accountId: string | undefined, tab: MobileRootTab): void {
  if (!accountId) return;
  tabs = { ...tabs, [accountId]: tab };
  if (loaded) void persist();
}

const hrefs = {
  projects: '/(main)',
  rooms: '/(main)/spaces',
  agents: '/(main)/agents',
  settings: '/(main)/profile',
} as const;

export const mobileRootTabHref = (tab: MobileRootTab) => hrefs[tab];
