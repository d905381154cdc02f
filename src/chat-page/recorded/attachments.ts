/*
 * Builds a recorded conversation about pictures and files that are sent, shown and answered. The
 * pictures are drawn here as SVG data URLs, so no image file is needed. An upload without preview
 * data stands beside others that have it.
 */
import { agent, user } from '@/chat-page/recorded/messages';
import {
  type Attachment,
  buildAttachmentMeta,
  composeAttachmentMessageContent,
} from '@/model/message/attachment';

function landscape(width: number, height: number, hue: number): string {
  // "slice" fills the whole picture and cuts off the excess: at 800 by 500 the 40 by 30 drawing is
  // scaled by 20 to 800 by 600, and loses 50 at the top and the bottom.
  const svg =
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 40 30" preserveAspectRatio="xMidYMid slice">` +
    `<path fill="hsl(${hue} 70% 82%)" d="M0 0h40v30H0z"/><circle cx="25" cy="9" r="3" fill="#fff"/>` +
    `<path fill="hsl(${hue} 40% 58%)" d="M0 24l13-11 11 10 7-5 9 7v5H0z"/>` +
    `<path fill="hsl(${hue} 40% 38%)" d="M0 27l20-6 20 7v2H0z"/></svg>`;
  // Unescaped, the # of a colour would begin the URL's fragment.
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}

const upload = (name: string, previewData?: string): Attachment => ({
  ...buildAttachmentMeta({ path: `/home/mei/shop/.uploads/${name}` }),
  previewData,
});

/**
 * The files go in twice, into the composed content and into the attachments field.
 */
const sent = (text: string, ...files: Attachment[]) =>
  user(composeAttachmentMessageContent(text, files), { attachments: files });

export const attachments = [
  sent('The banner is cut off here.', upload('banner.png', landscape(800, 500, 210))),
  agent('It had a fixed height. This is how it looks now:\n\n![After the change](shots/after.png)'),
  sent('', upload('portrait.jpg', landscape(600, 1200, 20))),
  sent(
    'Use one of these instead.',
    upload('spring.png', landscape(800, 600, 130)),
    upload('dusk.png', landscape(600, 800, 280)),
    upload('not-fetched-yet.png'),
    upload('a-photo-that-is-damaged.png', 'data:image/png;base64,AAAA'),
  ),
  sent('The sizes are in here.', upload('Brand guide [final].pdf'), upload('sizes.csv')),
  agent('I took the first one and cropped it to 16:9.', {
    attachments: [upload('cropped.png', landscape(960, 540, 130))],
  }),
];
