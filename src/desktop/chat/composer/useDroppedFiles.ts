import { type RefObject, useRef } from 'react';
import type { View } from 'react-native';
import type { Chat } from '@/chat/chat';
import { browserFileSource } from '@/chat/uploads/uploadSources';
import { useDesktopFileDrop } from '@/files/panel/useDesktopFileDrop';

/** What is dropped on the view that is given this becomes the chat's attachments. */
export function useDroppedFiles({ actions, uploads }: Chat): RefObject<View | null> {
  const target = useRef<View>(null);
  useDesktopFileDrop(
    (files) => {
      if (!actions.refusesInput()) void uploads.addFiles(files.map(browserFileSource));
    },
    true,
    {
      target,
      onDirectories(folders) {
        if (actions.refusesInput()) return;
        for (const { name, readFiles } of folders) {
          const findSources = async (isWanted: () => boolean) =>
            (await readFiles(isWanted)).map(browserFileSource);
          void uploads.addFolder(name, findSources);
        }
      },
    },
  );
  return target;
}
