import type { RefObject } from 'react';
import { type FileDropHandlers, useDesktopFileDrop } from '@/files/panel/useDesktopFileDrop';
import { usePastedFiles } from '@/files/panel/usePastedFiles';
import { droppedRoomFile } from '@/rooms/attachments/roomAttachmentSource';
import type { RoomComposerModel } from './roomComposerModel';

interface Options {
  /** What is pasted here joins the message. */
  input: RefObject<object | null>;
  mayDrop: boolean;
  /** What is dropped here joins it too; anywhere on the page if absent. */
  dropTarget?: RefObject<object | null>;
}

/** Takes files that are dropped or pasted into a room's next message. */
export function useFilesFromOutside(
  composer: RoomComposerModel,
  { input, mayDrop, dropTarget }: Options,
): void {
  const handlers: FileDropHandlers = {
    onFiles: (files) => composer.attach(async () => files.map(droppedRoomFile)),
    onDirectories: () =>
      composer.attach(() => Promise.reject(new Error('A room takes no folders'))),
  };
  useDesktopFileDrop(handlers.onFiles, mayDrop, { ...handlers, target: dropTarget });
  usePastedFiles(input, handlers);
}
