import { ROOM_PAGES } from '@/model/room/roomPaths';
import { WEB_APP_URL } from '@/service/settings';

/** What a person wants to do with a text that they have scanned or pasted. */
export type ScanPayload =
  | ({ kind: 'room' } & RoomInvitation)
  | { kind: 'roomAccess'; roomId: string; token: string }
  | { kind: 'share'; token: string }
  | { kind: 'login' | 'pair'; token: string };

export interface RoomInvitation {
  roomId: string;
  /** Empty if the link has no token. */
  inviteToken: string;
  /** The link in its normalised form. */
  url: string;
}

const ROOM_PATH = /^\/spaces\/([^/]+)$/;
const INVITE_TOKEN = /^[\w-]{32,256}$/;
const MACHINE_INVITE_PATH = /^\/machine-invites\/([\w-]{16,128})$/;
const ROOM_ACCESS = /^room-access:([\w-]{1,191}):([\w-]{43})$/;
const PREFIXES = [
  ['qr:', 'login'],
  ['share:', 'share'],
  ['pair:', 'pair'],
] as const;

/** A link ends before a Chinese character, which may follow without a space, and before a full stop. */
const LINK = /https?:\/\/[!-~]*[\w/-]/gi;

/** Returns the links in a pasted text. A shared invitation has other text around its link. */
export const linksIn = (text: string): string[] => text.match(LINK) ?? [];

export function extractRoomInvitation(text: string): RoomInvitation | null {
  const url = parseAppLink(text);
  const segment = url && ROOM_PATH.exec(url.pathname)?.[1];
  if (!segment) return null;

  const parameters = [...url.searchParams];
  const [name, inviteToken] = parameters[0] ?? ['invite', ''];
  const isPlain = parameters.length === 0;
  const isInvite = parameters.length === 1 && name === 'invite' && INVITE_TOKEN.test(inviteToken);
  if (!isPlain && !isInvite) return null;

  const roomId = decodeSegment(segment);
  if (!roomId || roomId.includes('/') || ROOM_PAGES.has(roomId)) return null;
  return { roomId, inviteToken, url: url.href };
}

export function extractMachineInvitation(text: string): { token: string } | null {
  const url = parseAppLink(text);
  if (!url || url.search) return null;
  const token = MACHINE_INVITE_PATH.exec(url.pathname)?.[1];
  return token ? { token } : null;
}

/** A text of no other kind is treated as a pairing code. The caller has to check the format of the code. */
export function parseScanPayload(text: string): ScanPayload | null {
  const payload = text.trim();
  if (!payload) return null;

  const room = extractRoomInvitation(payload);
  if (room) return { kind: 'room', ...room };
  const machine = extractMachineInvitation(payload);
  if (machine) return { kind: 'share', ...machine };
  const [, roomId, accessToken] = ROOM_ACCESS.exec(payload) ?? [];
  if (roomId && accessToken) return { kind: 'roomAccess', roomId, token: accessToken };

  for (const [prefix, kind] of PREFIXES) {
    if (!payload.startsWith(prefix)) continue;
    const token = payload.slice(prefix.length).trim();
    return token ? { kind, token } : null;
  }
  return { kind: 'pair', token: payload };
}

/** The key of the text that is shown after the request was successful. */
export function getScanSuccessTranslationKey(kind: ScanPayload['kind']) {
  switch (kind) {
    case 'roomAccess':
      return 'scan_result_room_access';
    case 'login':
      return 'scan_result_login';
    case 'share':
      return 'scan_result_share';
    default:
      return 'scan_result_pair';
  }
}

export function isScannerEnabled(state: { processing: boolean; completed: boolean }): boolean {
  return !state.processing && !state.completed;
}

/**
 * Returns a link to the web app, or to a web app on this computer. Links with a user name or a fragment are
 * not accepted.
 */
function parseAppLink(text: string): URL | null {
  let url: URL;
  try {
    url = new URL(text.trim());
  } catch {
    return null;
  }
  const isWebApp = url.protocol === 'https:' && url.hostname === new URL(WEB_APP_URL).hostname;
  const isLocal =
    url.protocol === 'http:' && (url.hostname === 'localhost' || url.hostname === '127.0.0.1');
  const isBare = !url.username && !url.password && !url.hash;
  return (isWebApp || isLocal) && isBare ? url : null;
}

function decodeSegment(segment: string): string | null {
  try {
    return decodeURIComponent(segment);
  } catch {
    return null;
  }
}
