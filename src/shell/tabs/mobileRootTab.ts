export const mobileRootTabs = ['projects', 'rooms', 'agents', 'settings'] as const;
export type MobileRootTab = (typeof mobileRootTabs)[number];

const hrefs = {
  projects: '/(main)',
  rooms: '/(main)/spaces',
  agents: '/(main)/agents',
  settings: '/(main)/profile',
} as const;

export const mobileRootTabHref = (tab: MobileRootTab) => hrefs[tab];

export type MobileRootTabNavigation =
  { type: 'none' | 'navigate' | 'replace' } | { type: 'dismiss'; count: number };

interface StackState {
  index: number;
  routes: readonly { name: string }[];
}

/**
 * The tabs are screens of one stack, which stays shallow: the projects area lies at its bottom and
 * keeps its place, and at most one other tab lies over it.
 */
export function resolveMobileRootTabNavigation(
  current: MobileRootTab,
  target: MobileRootTab,
  state: StackState | undefined,
): MobileRootTabNavigation {
  if (current === target || !state) return { type: 'none' };
  if (target !== 'projects') return { type: current === 'projects' ? 'navigate' : 'replace' };
  const below = state.routes.slice(0, state.index).reverse();
  const depth = below.findIndex(({ name }) => name === 'project' || name === 'index');
  return depth < 0 ? { type: 'replace' } : { type: 'dismiss', count: depth + 1 };
}
