import type { RefObject } from 'react';
import { type FileDropHandlers, useDesktopFileDrop } from '@/files/panel/useDesktopFileDrop';
import { usePastedFiles } from '@/files/panel/usePastedFiles';
import { droppedRoomFile } from '@/rooms/attachments/roomAttachmentSource';
import type { RoomComposerModel } from './roomComposerModel';

interface Options {
  /** Files pasted here are added to the message. */
  input: RefObject<object | null>;
  mayDrop: boolean;
  /** Without a target, files can be dropped anywhere on the page. */
  dropTarget?: RefObject<object | null>;
}

/** Adds files that are dropped or pasted to a room's next message. */
export function useFilesFromOutside(
  composer: RoomComposerModel,
  { input, mayDrop, dropTarget }: Options,
): void {
  const handlers: FileDropHandlers = {
    onFiles: (files) => composer.attach(async () => files.map(droppedRoomFile)),
    onDirectories: () =>
      // A room takes no folders, and the notice says so.
      composer.attach(() => Promise.reject(new Error('EISDIR'))),
  };
  useDesktopFileDrop(handlers.onFiles, mayDrop, { ...handlers, target: dropTarget });
  usePastedFiles(input, handlers);
}
