import type { TFunction } from 'i18next';
import type { Room, RoomInvitation, RoomJoinPolicy } from '@/model/room/room';
import { roomAddress } from '@/rooms/roomNavigation';
import { ROOM_INVITE_INSTALL_URL } from '@/service/settings';

/** "invite": new people can join with the link. "open": the link only opens the room for members. */
export type SharePurpose = 'invite' | 'open';

interface RoomShareTarget {
  url: string;
  purpose: SharePurpose;
  hintKey: `spaces_share_${'join' | 'approval' | 'closed'}_hint`;
}

interface RoomShareText {
  title: string;
  instruction: string;
  url: string;
  urlLabel: string;
  installLabel: string;
  installUrl?: string;
}

/** The link that can be shared. Null if an invitation link is needed but not loaded. */
export function resolveRoomShare(
  roomUrl: string,
  inviteUrl: string,
  joinPolicy: RoomJoinPolicy,
): RoomShareTarget | null {
  if (joinPolicy === 'closed') {
    return { url: roomUrl, purpose: 'open', hintKey: 'spaces_share_closed_hint' };
  }
  if (!inviteUrl) return null;
  const hint = joinPolicy === 'approval' ? 'approval' : 'join';
  return { url: inviteUrl, purpose: 'invite', hintKey: `spaces_share_${hint}_hint` };
}

/** The text shared with a link, for people and for their AI agents. */
export function roomShareText(
  t: TFunction,
  { url, purpose, roomName: name }: { url: string; purpose: SharePurpose; roomName: string },
): RoomShareText {
  const invites = purpose === 'invite';
  return {
    title: t(invites ? 'spaces_invitation_text' : 'spaces_group_text', { name }),
    instruction: t(invites ? 'spaces_invite_ai_instruction' : 'spaces_group_ai_instruction'),
    url,
    urlLabel: t(invites ? 'spaces_invite_url_label' : 'spaces_group_url_label'),
    installLabel: t('spaces_install_url_label'),
  };
}

export const roomShareCopyValue = (text: RoomShareText): string =>
  [
    text.title,
    text.instruction,
    `${text.urlLabel}：${text.url}`,
    `${text.installLabel}：${text.installUrl ?? ROOM_INVITE_INSTALL_URL}`,
  ].join('\n');

export const resolveDesktopRoomShareUrl = (
  { id, joinPolicy }: Pick<Room, 'id' | 'joinPolicy'>,
  invite: RoomInvitation | null,
): string | null => resolveRoomShare(roomAddress(id), invite?.url ?? '', joinPolicy)?.url ?? null;

export interface DesktopRoomInvitation {
  purpose: SharePurpose;
  /** Shown below the QR code. */
  hint: string;
  /** The text that a member copies and shares. */
  text: string;
}

/**
 * The desktop's invitation. Unlike the phone's, its hint doesn't say that the owner may have to
 * approve new members.
 */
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
