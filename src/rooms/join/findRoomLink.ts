import { extractRoomInvitation } from '@/service/scanPayload';

/** The room's link in what was pasted: "Copy invitation" gives it with words and another link. */
export const findRoomLink = (text: string) =>
  (text.match(/https?:\/\/\S+/gi) ?? []).map((url) => extractRoomInvitation(url)).find(Boolean);
