import { ROOM_PAGES } from '@/model/room/roomPaths';
import { extractRoomInvitation } from '@/service/scanPayload';
import { WEB_APP_URL } from '@/service/settings';

interface CallerSurface {
  /** "web" in a browser and in the desktop shell. */
  platform: 'android' | 'web';
  desktopControlSurface: boolean;
}

export type RoomNavigationTarget =
  | { pathname: '/(main)/room-workspace'; params: { roomId: string } }
  | { pathname: '/(main)/room-join'; params: { roomId: string; invite: string } }
  | `/spaces/${string}`;

const ROOM_ID = /^[\w-]{1,191}$/;

/**
 * A room's path, which is the same on the website and in the app. With a token, the path is an
 * invitation.
 */
export function roomPath(roomId: string, inviteToken = ''): `/spaces/${string}` {
  const query = inviteToken && `?invite=${encodeURIComponent(inviteToken)}`;
  return `/spaces/${encodeURIComponent(roomId)}${query}`;
}

/** The link that people share. */
export const roomAddress = (roomId: string, inviteToken?: string): string =>
  WEB_APP_URL.replace(/\/+$/, '') + roomPath(roomId, inviteToken);

export const roomWorkspaceHref = (roomId: string) =>
  ({ pathname: '/(main)/room-workspace', params: { roomId } }) as const;

export const roomJoinHref = (roomId: string, invite: string) =>
  ({ pathname: '/(main)/room-join', params: { roomId, invite } }) as const;

/** The room that a route belongs to: the conversation itself or one of the room's pages. */
export function getActiveRoomNavigationId(route: {
  pathname: string;
  roomId?: string | readonly string[];
}): string | null {
  const { pathname } = route;
  const given = typeof route.roomId === 'string' ? route.roomId : route.roomId?.[0];
  if (given && (pathname === '/room-workspace' || pathname.startsWith('/spaces/'))) return given;
  const segment = /^\/spaces\/([^/]+)$/.exec(pathname)?.[1];
  if (!segment || ROOM_PAGES.has(segment)) return null;
  try {
    return decodeURIComponent(segment);
  } catch {
    return segment;
  }
}

export function getAuthenticatedRoomNavigationTarget({
  roomId,
  platform,
  desktopControlSurface,
}: CallerSurface & { roomId: string }): RoomNavigationTarget {
  return desktopControlSurface || platform !== 'web' ? roomWorkspaceHref(roomId) : roomPath(roomId);
}

/** Where a pressed link leads in the app. Anybody can send a link, so the checks are strict. */
export function getOfficialRoomLinkNavigationTarget({
  url,
  ...surface
}: CallerSurface & { url: string }): RoomNavigationTarget | null {
  const link = extractRoomInvitation(url);
  if (!link || new URL(link.url).origin !== new URL(WEB_APP_URL).origin) return null;
  const { roomId, inviteToken: invite } = link;
  if (!ROOM_ID.test(roomId)) return null;
  return invite
    ? roomJoinHref(roomId, invite)
    : getAuthenticatedRoomNavigationTarget({ roomId, ...surface });
}
