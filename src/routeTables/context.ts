import type { ComponentType } from 'react';

export interface RouteModule {
  default: ComponentType;
}

/**
 * Maps the path of each file below `routes/`, without the extension, to a function that loads the route's
 * code.
 */
export type RouteTable = Record<string, () => RouteModule>;

export interface RouteContext {
  (key: string): RouteModule;
  <T>(key: string): T;
  keys(): string[];
  resolve(key: string): string;
  id: string;
}

/**
 * Converts a route table into the format of the router. A route's code runs when the router first looks the
 * route up.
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
