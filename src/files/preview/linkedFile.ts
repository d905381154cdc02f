import { getParentDirectoryPath } from '@/machines/directory/directoryPaths';
import { parseLocalResourceLocation, resolveFilePath } from '@/model/message/localResource';
import { lastSegment } from '@/model/text/fileName';
import type { PreviewFile } from './previewRequest';

/** "my%20plan.md" is how markdown writes a blank; "100%.md" is meant as it stands. */
function percentDecoded(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}

/** Where a link of a markdown file leads, which counts from that file's folder. */
export function linkedFile(href: string, from: string): PreviewFile | null {
  const { path: target, line, endLine } = parseLocalResourceLocation(href);
  if (!target || /^(?:https?|mailto|tel):/i.test(target)) return null;
  // The path of a "file:" address comes decoded.
  const written = /^file:/i.test(href) ? target : percentDecoded(target);
  const path = resolveFilePath(written, getParentDirectoryPath(from));
  return { path, name: lastSegment(path), line, endLine };
}
