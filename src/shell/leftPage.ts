import type { Href } from 'expo-router';

type Params = Record<string, string | string[]>;

interface Routes {
  index?: number;
  routes: readonly { params?: object; state?: Routes }[];
}

/** What the page in front was opened with. The router's own hooks decode it twice. */
function paramsInFront(root: Routes): Params {
  let params: object | undefined;
  for (let at: Routes | undefined = root; at; ) {
    const route: Routes['routes'][number] | undefined = at.routes[at.index ?? 0];
    params = route?.params;
    at = route?.state;
  }
  // A page that has not been built yet stands in the parameters of its frame.
  while (params && 'screen' in params) params = Reflect.get(params, 'params');
  return { ...params };
}

/** The page on which a sign-in ended. */
let left: { path: string; href: Href } | null = null;

/**
 * Keeps a page with its parameters, as the machine and folder of a project. The address of the sign-in
 * carries only the path: nobody's link may choose the rest.
 */
export function keepLeftPage(path: string, segments: readonly string[], root: Routes): void {
  left = { path, href: { pathname: `/${segments.join('/')}`, params: paramsInFront(root) } };
}

export const wholePage = (path: string): Href => (left?.path === path ? left.href : (path as Href));
