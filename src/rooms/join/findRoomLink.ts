import { extractRoomInvitation, linksIn } from '@/service/scanPayload';

/**
 * Finds the room's link in a pasted text. The text of "Copy invitation" also has a link for
 * installing the app.
 */
export const findRoomLink = (text: string) =>
  linksIn(text).map(extractRoomInvitation).find(Boolean);
