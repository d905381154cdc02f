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

export function getAuthenticatedRoomNavigationTarget({
  roomId,
  platform,
  desktopControlSurface,
}: CallerSurface & { roomId: string }): RoomNavigationTarget {
  return desktopControlSurface || platform !== 'web'
    ? { pathname: '/(main)/room-workspace', params: { roomId } }
    : `/spaces/${encodeURIComponent(roomId)}`;
}

/** Where a pressed link leads inside the app. Stricter than a scan: anybody may have written it. */
export function getOfficialRoomLinkNavigationTarget({
  url,
  ...surface
}: CallerSurface & { url: string }): RoomNavigationTarget | null {
  const link = extractRoomInvitation(url);
  if (!link || new URL(link.url).origin !== new URL(WEB_APP_URL).origin) return null;
  const { roomId, inviteToken: invite } = link;
  if (!ROOM_ID.test(roomId)) return null;
  return invite
    ? { pathname: '/(main)/room-join', params: { roomId, invite } }
    : getAuthenticatedRoomNavigationTarget({ roomId, ...surface });
}
