type ExpansionMap = Readonly<Record<string, boolean>>;

/** Up to this number, all projects start open. */
const FEW = 2;

export const isDesktopProjectExpanded = (
  expanded: ExpansionMap,
  projectKey: string,
  projectCount: number,
): boolean => expanded[projectKey] ?? projectCount <= FEW;

/**
 * Stores for each new project whether it starts open, because this must not change when projects
 * are added or removed later. Returns the same map if there is no new project.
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
