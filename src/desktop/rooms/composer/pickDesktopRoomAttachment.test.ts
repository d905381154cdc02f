import { expect, test } from 'vitest';
import { acceptsDesktopRoomAttachmentKind } from './pickDesktopRoomAttachment';

test.each([
  ['IMAGE/PNG', 'a.png', { media: true, file: false }],
  ['video/mp4', 'a.mp4', { media: true, file: false }],
  ['application/pdf', 'a.pdf', { media: false, file: true }],
  ['', 'a.HEIC', { media: true, file: true }],
  ['image/heif-sequence', 'a', { media: true, file: true }],
])('a file of the type "%s" with the name %s can be picked as %j', (mimeType, name, accepted) => {
  const accepts = (kind: 'media' | 'file') =>
    acceptsDesktopRoomAttachmentKind(mimeType, kind, name);
  expect({ media: accepts('media'), file: accepts('file') }).toEqual(accepted);
});
