type ExpansionMap = Readonly<Record<string, boolean>>;

/** So few projects start out open. */
const FEW = 2;

export const isDesktopProjectExpanded = (
  expanded: ExpansionMap,
  projectKey: string,
  projectCount: number,
): boolean => expanded[projectKey] ?? projectCount <= FEW;

/**
 * Decides for each new project how it starts, so that it stays so when others come or go. The same
 * map when there is nothing to decide.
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
