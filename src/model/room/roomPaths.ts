/** Pages such as "/spaces/invite", whose names stand where other addresses have a room's id. */
export const ROOM_PAGES: ReadonlySet<string> = new Set([
  'agent-add',
  'agent-settings',
  'agent-settings-mode',
  'agents',
  'browser-sessions',
  'details',
  'invite',
  'manage',
  'members',
  'open-on-computer',
]);

/** The room that a browser's location such as "/spaces/room_1" names. */
export function roomIdFromWebPathname(pathname: string): string | null {
  return /^\/spaces\/([\w-]{1,128})\/?$/.exec(pathname)?.[1] ?? null;
}

/**
 * Where to go after a sign-in: back to the room that the browser's address names, or else to
 * `routerPath`.
 */
export function roomAuthRedirectPathname(routerPath: string, browserPath?: string | null): string {
  return browserPath && roomIdFromWebPathname(browserPath) ? browserPath : routerPath;
}
