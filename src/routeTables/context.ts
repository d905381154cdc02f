import type { ComponentType } from 'react';

/**
 * Maps the path of each route to a function that loads its screen. The paths follow the router's rules for
 * files: `(main)` groups routes without being part of their address, and `_layout` is the frame around them.
 */
export type RouteTable = Record<string, () => ComponentType>;

interface RouteModule {
  default: ComponentType;
}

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
    const route = { default: load() };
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
