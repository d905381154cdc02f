import { extractRoomInvitation, linksIn } from '@/service/scanPayload';

/** Finds the room's link in a pasted text. "Copy invitation" gives several lines with two links. */
export const findRoomLink = (text: string) =>
  linksIn(text).map(extractRoomInvitation).find(Boolean);
