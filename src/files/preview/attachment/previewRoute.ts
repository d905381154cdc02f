import { parsePositiveLine } from '@/files/preview/previewRequest';
import { ATTACHMENT_KINDS, type AttachmentKind } from '@/model/message/mediaTypes';
import { oneOf, recordOrEmpty, text } from '@/model/read/fields';

interface PreviewRoute {
  sessionId?: string;
  path?: string;
  name?: string;
  mimeType?: string;
  kind?: AttachmentKind;
  line?: number;
  endLine?: number;
  /** A JSON list of the pictures of the same message. */
  imagePaths?: string;
}

/** Any link can open this route, so each parameter may be missing, invalid or given twice. */
export const readPreviewRoute = recordOrEmpty<PreviewRoute>({
  sessionId: text,
  path: text,
  name: text,
  mimeType: text,
  kind: oneOf(...ATTACHMENT_KINDS),
  line: parsePositiveLine,
  endLine: parsePositiveLine,
  imagePaths: text,
});
