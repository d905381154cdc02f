import type { TFunction } from 'i18next';
import { roomShareCopyValue, roomShareText, type SharePurpose } from '@/rooms/invite/roomShare';

interface DesktopRoomInvitation {
  purpose: SharePurpose;
  /** Stands under the code that is scanned. */
  hint: string;
  /** What a member copies and passes on. */
  text: string;
}

export function buildDesktopRoomInvitation(
  t: TFunction,
  roomName: string,
  url: string,
  closed: boolean,
): DesktopRoomInvitation {
  const purpose = closed ? 'open' : 'invite';
  return {
    purpose,
    hint: t(closed ? 'spaces_share_closed_hint' : 'spaces_share_join_hint'),
    text: roomShareCopyValue(roomShareText(t, { url, purpose, roomName })),
  };
}
