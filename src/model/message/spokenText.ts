import { cleanPreviewDisplayText } from '@/model/message/messagePreview';
import { cutText } from '@/model/text/cutText';

/** An announcement can't be paused and continued later. */
const SPOKEN_LENGTH = 300;

/** As much of a text as a screen reader announces. The rest is read where it stands. */
export const spokenStart = (text: string): string =>
  text.length > SPOKEN_LENGTH ? `${cutText(text, SPOKEN_LENGTH)}…` : text;

/** The same of a message, without the marks of markdown. */
export const spokenText = (markdown: string): string =>
  spokenStart(cleanPreviewDisplayText(markdown));
