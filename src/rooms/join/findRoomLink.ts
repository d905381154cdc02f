import { extractRoomInvitation, linksIn } from '@/service/scanPayload';

/** The room's link in what was pasted: "Copy invitation" gives it with words and another link. */
export const findRoomLink = (text: string) =>
  linksIn(text).map(extractRoomInvitation).find(Boolean);
