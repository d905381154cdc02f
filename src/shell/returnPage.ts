import type { Href } from 'expo-router';

type Params = Record<string, string | string[]>;

interface Routes {
  index?: number;
  routes: readonly { params?: object; state?: Routes }[];
}

/**
 * Reads the parameters of the visible page from the navigation state, because the router's own hooks would
 * decode them twice.
 */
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

/** The page on which the person was signed out. */
let remembered: { path: string; href: Href } | null = null;

/**
 * Remembers a page with its parameters, such as the machine and folder of a project. The address of the
 * sign-in page contains only the path of this page. If it contained the parameters too, anybody could choose
 * them with a link to the sign-in.
 */
export function rememberReturnPage(path: string, segments: readonly string[], root: Routes): void {
  remembered = {
    path,
    href: { pathname: `/${segments.join('/')}`, params: visiblePageParams(root) },
  };
}

/** Returns the remembered page with its parameters if it has this path, otherwise only the path. */
export const hrefToReturnTo = (path: string): Href =>
  remembered?.path === path ? remembered.href : (path as Href);
