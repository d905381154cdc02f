import { type RefObject, useRef } from 'react';
import type { View } from 'react-native';
import type { Chat } from '@/chat/chat';
import { browserFileSource } from '@/chat/uploads/uploadSources';
import { type FileDropHandlers, useDesktopFileDrop } from '@/files/panel/useDesktopFileDrop';

/** Adds dropped and pasted files and folders to the chat's attachments. */
export const filesForChat = ({ actions, uploads }: Chat): FileDropHandlers => ({
  onFiles(files) {
    if (!actions.refusesInput()) void uploads.addFiles(files.map(browserFileSource));
  },
  onDirectories(folders) {
    if (actions.refusesInput()) return;
    for (const { name, readFiles } of folders) {
      const findSources = async (isWanted: () => boolean) =>
        (await readFiles(isWanted)).map(browserFileSource);
      void uploads.addFolder(name, findSources);
    }
  },
});

/** Returns the ref for the view on which files can be dropped. */
export function useDroppedFiles(chat: Chat): RefObject<View | null> {
  const target = useRef<View>(null);
  const handlers = filesForChat(chat);
  useDesktopFileDrop(handlers.onFiles, true, { ...handlers, target });
  return target;
}
