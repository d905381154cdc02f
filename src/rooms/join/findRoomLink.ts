import { extractRoomInvitation } from '@/service/scanPayload';

/** Chinese sets no blank behind a link, and any language a full stop. */
const LINK = /https?:\/\/[!-~]*[\w/-]/gi;

/** The room's link in what was pasted: "Copy invitation" gives it with words and another link. */
export const findRoomLink = (text: string) =>
  (text.match(LINK) ?? []).map((url) => extractRoomInvitation(url)).find(Boolean);
