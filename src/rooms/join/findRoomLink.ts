import { extractRoomInvitation, linksIn } from '@/service/scanPayload';

/**
 * Finds the room's link in a pasted text. "Copy invitation" gives a text with several lines and a
 * second link.
 */
export const findRoomLink = (text: string) =>
  linksIn(text).map(extractRoomInvitation).find(Boolean);
