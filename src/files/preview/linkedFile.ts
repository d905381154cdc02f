import { getParentDirectoryPath } from '@/machines/directory/directoryPaths';
import {
  parseLocalResourceLocation,
  percentDecoded,
  resolveFilePath,
} from '@/model/message/localResource';
import { lastSegment } from '@/model/text/fileName';
import type { PreviewFile } from './previewRequest';

/** The file that a link in a markdown file leads to. A relative link starts from that file's folder. */
export function linkedFile(href: string, from: string): PreviewFile | null {
  const { path: target, line, endLine } = parseLocalResourceLocation(href);
  if (!target || /^(?:https?|mailto|tel):/i.test(target)) return null;
  // `parseLocalResourceLocation` has already decoded the path of a "file:" address.
  const written = /^file:/i.test(href) ? target : percentDecoded(target);
  const path = resolveFilePath(written, getParentDirectoryPath(from));
  return { path, name: lastSegment(path), line, endLine };
}
