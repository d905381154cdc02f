import { type FilePreviewRequest, previewRequestOf } from '@/files/preview/previewRequest';
import * as read from '@/model/read/fields';

/** A text of at most `longest` UTF-16 units, without control characters. */
const validText = (longest: number) =>
  read.matching(new RegExp(`^[^\\u0000-\\u001f\\u007f]{1,${longest}}$`));

const positiveLine = read.matching(/^[1-9]\d{0,8}$/);

export const readSessionId = validText(191);

/**
 * Reads from a route's parameters which file or folder to open. Validates the parameters, because any link
 * can open this route.
 */
export function readPreviewRequest(
  params: Readonly<Record<string, unknown>>,
): FilePreviewRequest | null {
  const path = validText(4096)(params.path);
  if (!path) return null;
  const { kind } = params;
  const name = validText(512)(params.name);
  const [line, endLine] = [params.line, params.endLine].map(positiveLine);
  return previewRequestOf({ path, name, kind, line, endLine }, 0);
}
