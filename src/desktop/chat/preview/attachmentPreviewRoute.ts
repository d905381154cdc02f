import type { FilePreviewRequest } from '@/files/panel/filePanelModel';
import * as read from '@/model/read/fields';
import { lastSegment } from '@/model/text/fileName';

/** In the letters as JavaScript counts them, of which none is a control character. */
const validText = (longest: number) =>
  read.matching(new RegExp(`^[^\\u0000-\\u001f\\u007f]{1,${longest}}$`));

function positiveLine(value: unknown): number | undefined {
  return typeof value === 'string' && /^[1-9]\d{0,8}$/.test(value) ? Number(value) : undefined;
}

export const readSessionId = validText(191);

/** The file or folder that an address names. Any link can lead here, with any parameter. */
export function readPreviewRequest(
  params: Readonly<Record<string, unknown>>,
): FilePreviewRequest | null {
  const path = validText(4096)(params.path);
  if (!path) return null;
  return {
    id: 0,
    path,
    name: validText(512)(params.name) ?? (lastSegment(path) || path),
    ...(params.kind === 'folder' && { kind: 'folder' }),
    line: positiveLine(params.line),
    endLine: positiveLine(params.endLine),
  };
}
