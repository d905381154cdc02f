import {
  getParentDirectoryPath,
  lastNameStart,
  withoutStepsUp,
} from '@/machines/directory/directoryPaths';
import { currentOnly } from '@/model/async/currentOnly';
import { parseLocalResourceLocation, possibleResourcePaths } from '@/model/message/localResource';
import type { PreviewFile } from './previewRequest';

interface LinkPorts {
  /** The markdown file that contains the links. Null if no file is open. */
  openFile(): PreviewFile | null;
  /** Returns the first path at which the machine has a file, or else the likeliest one. */
  findFile(paths: readonly string[]): Promise<string>;
  open(file: PreviewFile): Promise<void>;
}

/**
 * Returns a function that opens a link of the open markdown file. A relative link starts from that file's folder.
 * Only the last press counts, and only while its file is still open.
 */
export function createLinkOpener({ openFile, findFile, open }: LinkPorts) {
  const presses = currentOnly();
  return async (href: string): Promise<void> => {
    const from = openFile();
    const { path: target, line, endLine } = parseLocalResourceLocation(href);
    if (!from || !target || /^(?:https?|mailto|tel):/i.test(target)) return;
    const isLatest = presses.begin();
    const paths = possibleResourcePaths(href, getParentDirectoryPath(from.path));
    // An unsaved text is stored under its file's path, so each file must have only one path.
    const path = await findFile(paths.map(withoutStepsUp));
    if (isLatest() && openFile() === from) {
      await open({ path, name: path.slice(lastNameStart(path)), line, endLine });
    }
  };
}
