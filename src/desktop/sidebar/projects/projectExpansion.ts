type ExpansionMap = Readonly<Record<string, boolean>>;

/** If the account has at most this many projects, they start open. */
const FEW = 2;

export const isDesktopProjectExpanded = (
  expanded: ExpansionMap,
  projectKey: string,
  projectCount: number,
): boolean => expanded[projectKey] ?? projectCount <= FEW;

/**
 * Stores for each new project whether it is open. Without this, a project would open or close by itself when
 * other projects are removed or added. Returns the same map if there is no new project.
 */
export function initializeDesktopProjectExpansion(
  expanded: ExpansionMap,
  projects: readonly { key: string }[],
  ready: boolean,
): ExpansionMap {
  const fresh = projects.filter(({ key }) => expanded[key] === undefined);
  if (!ready || fresh.length === 0) return expanded;
  const isOpen = projects.length <= FEW;
  return { ...expanded, ...Object.fromEntries(fresh.map(({ key }) => [key, isOpen])) };
}
