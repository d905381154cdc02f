import { type MobileRootTab, mobileRootTabs } from '@/shell/tabs/mobileRootTab';
import { persistentMap } from '@/storage/documents/persistentMap';

const isTabEntry = (entry: [string, unknown]): entry is [string, MobileRootTab] =>
  mobileRootTabs.some((tab) => tab === entry[1]);

/** The tab that each account used last. */
const tabs = persistentMap<Record<string, MobileRootTab>>({
  key: 'vantorel:lastMobileRootTabByAccount',
  parse: (stored) => Object.fromEntries(Object.entries(stored).filter(isTabEntry)),
});

export const hydrateMobileRootTabPreference = tabs.hydrate;

export const getPreferredMobileRootTab = (accountId: string | undefined): MobileRootTab =>
  (accountId && tabs.get()[accountId]) || 'rooms';

/** May be called before the stored tabs are loaded, for example when a notification starts the app. */
export function rememberMobileRootTab(accountId: string | undefined, tab: MobileRootTab): void {
  if (!accountId) return;
  tabs.update((stored) => (stored[accountId] === tab ? stored : { ...stored, [accountId]: tab }));
}
