import type { RouteTable } from '@/routeTables/context';

/** The routes that a person can open. */
export const routesOf = (table: RouteTable): string[] =>
  Object.keys(table).filter((path) => !/(^|\/)_layout$|^\+/.test(path));

/**
 * The address of a route. Every parameter is added, in the path or in the query; a screen reads the
 * ones that it needs.
 */
export function urlOf(route: string, params: Record<string, string>): string {
  const query = new URLSearchParams(params);
  const path = route.replace(/\([^)]*\)\/|\/?index$/g, '').replace(/\[(\w+)\]/g, (_, name) => {
    const value = params[name];
    if (!value) throw new Error(`"${route}" needs a "${name}" to be opened with.`);
    query.delete(name);
    return value;
  });
  return `/${path}?${query}`;
}
