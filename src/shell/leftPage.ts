import type { Href } from 'expo-router';

type Params = Record<string, string | string[]>;

interface Routes {
  index?: number;
  routes: readonly { params?: object; state?: Routes }[];
}

/** The parameters of the visible page. The router's own hooks would decode them twice. */
function visiblePageParams(root: Routes): Params {
  let params: object | undefined;
  for (let at: Routes | undefined = root; at; ) {
    const route: Routes['routes'][number] | undefined = at.routes[at.index ?? 0];
    params = route?.params;
    at = route?.state;
  }
  // A page that is not mounted yet is described in the parameters of the frame around it.
  while (params && 'screen' in params) params = Reflect.get(params, 'params');
  return { ...params };
}

/** The page on which a sign-in ended. */
let left: { path: string; href: Href } | null = null;

/**
 * Remembers a page with its parameters, such as the machine and folder of a project. The address of the
 * sign-in contains only the path, so that nobody can choose the parameters with a link.
 */
export function keepLeftPage(path: string, segments: readonly string[], root: Routes): void {
  left = { path, href: { pathname: `/${segments.join('/')}`, params: visiblePageParams(root) } };
}

/** The remembered page with its parameters, if it has this path. */
export const withLeftParams = (path: string): Href =>
  left?.path === path ? left.href : (path as Href);
