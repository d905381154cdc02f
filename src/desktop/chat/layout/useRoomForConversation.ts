import { type RefObject, useLayoutEffect, useRef } from 'react';
import type { View } from 'react-native';
import { useDesktopProjectFilesController } from '@/desktop/files/DesktopProjectFilesController';
import { useModelState } from '@/ui/useModel';
import { resolveDesktopChatLayout } from './chatLayout';

/**
 * A file of a project may stand beside the chat's own files. Where the two leave no room for the
 * conversation, the one that was opened first closes: as soon as the second opens, or once the
 * workspace has become narrower. `width` is the one that was measured last.
 */
export function useRoomForConversation(
  workspace: RefObject<View | null>,
  width: number,
  contextOpen: boolean,
  closeContext: () => void,
): void {
  const projectFiles = useDesktopProjectFilesController();
  const projectFile = useModelState(projectFiles, ({ preview }) => preview?.requestId);
  const before = useRef({ contextOpen, projectFile });
  const isProjectFileNewer = useRef(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies(width): a narrower workspace is measured again
  useLayoutEffect(() => {
    if (projectFile !== before.current.projectFile) isProjectFileNewer.current = true;
    else if (contextOpen !== before.current.contextOpen) isProjectFileNewer.current = false;
    before.current = { contextOpen, projectFile };
    if (!contextOpen || projectFile === undefined) return;
    // A viewer that has just opened has its place by now, but has not been seen yet.
    const { clientWidth } = workspace.current as unknown as HTMLElement;
    const layout = resolveDesktopChatLayout({ width: clientWidth, contextOpen });
    if (layout.showConversation) return;
    if (isProjectFileNewer.current) closeContext();
    else projectFiles.dropPreview();
  }, [contextOpen, projectFile, width, workspace, closeContext, projectFiles]);
}
