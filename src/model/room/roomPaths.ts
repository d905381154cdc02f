/** The pages of a room, whose names stand where a room's id would. */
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

/** The way back after sign-in: a room's own location where the browser shows one. */
export function roomAuthRedirectPathname(routerPath: string, browserPath?: string | null): string {
  return browserPath && roomIdFromWebPathname(browserPath) ? browserPath : routerPath;
}
