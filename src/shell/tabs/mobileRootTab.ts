/**
 * The phone's root tabs, from left to right. `route` is the tab's path below `(main)` in the route tables,
 * which also decides the tab's address. Each route table must contain this route.
 */
export const rootTabs = {
  projects: { route: 'index', label: 'workspace_agents', icon: 'folder' },
  rooms: { route: 'spaces/index', label: 'workspace_spaces', icon: 'chatbubble-ellipses' },
  agents: { route: 'agents/index', label: 'agents_title', icon: 'cube' },
  settings: { route: 'profile', label: 'settings', icon: 'settings' },
} as const;

export type MobileRootTab = keyof typeof rootTabs;
export type RootTabRoute = (typeof rootTabs)[MobileRootTab]['route'];

export const mobileRootTabs = Object.keys(rootTabs) as MobileRootTab[];

export const mobileRootTabHref = (tab: MobileRootTab): string =>
  `/(main)/${rootTabs[tab].route}`.replace(/\/index$/, '');

/**
 * The tab that is selected while this screen of the stack is shown. A project's screen belongs to the
 * projects tab.
 */
export const tabOfRoute = (name: string): MobileRootTab | undefined =>
  name === 'project' ? 'projects' : mobileRootTabs.find((tab) => rootTabs[tab].route === name);

export type MobileRootTabNavigation =
  { type: 'none' | 'navigate' | 'replace' } | { type: 'dismiss'; count: number };

interface StackState {
  index: number;
  routes: readonly { name: string }[];
}

/**
 * Returns how the stack changes when a tab is pressed. The projects tab stays at the bottom of the stack,
 * with at most one other tab above it.
 */
export function resolveMobileRootTabNavigation(
  current: MobileRootTab,
  target: MobileRootTab,
  state: StackState | undefined,
): MobileRootTabNavigation {
  if (current === target || !state) return { type: 'none' };
  if (target !== 'projects') return { type: current === 'projects' ? 'navigate' : 'replace' };
  const below = state.routes.slice(0, state.index).reverse();
  const depth = below.findIndex(({ name }) => tabOfRoute(name) === 'projects');
  return depth < 0 ? { type: 'replace' } : { type: 'dismiss', count: depth + 1 };
}
