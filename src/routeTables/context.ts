import type { ComponentType } from 'react';

export interface RouteModule {
  default: ComponentType;
}

/** Path below `routes/`, without extension, and how its code is loaded. */
export type RouteTable = Record<string, () => RouteModule>;

export interface RouteContext {
  (key: string): RouteModule;
  <T>(key: string): T;
  keys(): string[];
  resolve(key: string): string;
  id: string;
}

/**
 * Gives the router a table in the form that it reads: a path's code runs the first time the path
 * is looked up and stays loaded.
 */
export function createRouteContext(table: RouteTable): RouteContext {
  const loaded = new Map<string, RouteModule>();
  const keys = Object.keys(table).map((path) => `./${path}.tsx`);

  const lookUp = (key: string): RouteModule => {
    const known = loaded.get(key);
    if (known) return known;
    const load = table[key.replace(/^\.\/|\.tsx$/g, '')];
    if (!load) throw new Error(`No route "${key}"`);
    const route = load();
    loaded.set(key, route);
    return route;
  };

  return Object.assign(lookUp as RouteContext, {
    keys: () => keys,
    resolve: (key: string): string => {
      throw new Error(`Routes have no module identifiers (${key})`);
    },
    id: 'routes',
  });
}
