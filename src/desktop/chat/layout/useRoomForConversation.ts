import { type RefObject, useLayoutEffect, useRef } from 'react';
import type { View } from 'react-native';
import { useDesktopProjectFilesController } from '@/desktop/files/DesktopProjectFilesController';
import { useModelState } from '@/ui/useModel';
import { resolveDesktopChatLayout } from './chatLayout';

/**
 * A file of a project may stand beside the chat's own files. Where the two would leave no room for the
 * conversation, the one that was opened first closes.
 */
export function useRoomForConversation(
  workspace: RefObject<View | null>,
  contextOpen: boolean,
  closeContext: () => void,
): void {
  const projectFiles = useDesktopProjectFilesController();
  const opened = useModelState(projectFiles, ({ preview }) => preview?.requestId);
  const openedBefore = useRef(opened);

  useLayoutEffect(() => {
    const isProjectFileNew = opened !== openedBefore.current;
    openedBefore.current = opened;
    if (!contextOpen || opened === undefined) return;
    // Both have been laid out, and not yet been seen.
    const { clientWidth: width } = workspace.current as unknown as HTMLElement;
    if (resolveDesktopChatLayout({ width, contextOpen }).showConversation) return;
    if (isProjectFileNew) closeContext();
    else projectFiles.dropPreview();
  }, [contextOpen, opened, workspace, closeContext, projectFiles]);
}
