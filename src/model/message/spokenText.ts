import { cleanPreviewDisplayText } from '@/model/message/messagePreview';
import { cutText } from '@/model/text/cutText';

/** Nobody can leave off in the middle of an announcement and go on later. */
const SPOKEN_LENGTH = 300;

/** The beginning of a message, as a screen reader announces it. */
export function spokenText(markdown: string): string {
  const words = cleanPreviewDisplayText(markdown);
  return words.length > SPOKEN_LENGTH ? `${cutText(words, SPOKEN_LENGTH)}…` : words;
}
