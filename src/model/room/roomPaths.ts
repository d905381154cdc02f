/** Pages such as "/spaces/invite". In other addresses, a room's id follows after "/spaces/". */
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

/** Returns the room id in an address such as "/spaces/room_1". */
export function roomIdFromWebPathname(pathname: string): string | null {
  return /^\/spaces\/([\w-]{1,128})\/?$/.exec(pathname)?.[1] ?? null;
}

/** The page to open after a sign-in: the room in the browser's address, or otherwise `routerPath`. */
export function roomAuthRedirectPathname(routerPath: string, browserPath?: string | null): string {
  return browserPath && roomIdFromWebPathname(browserPath) ? browserPath : routerPath;
}
