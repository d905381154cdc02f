import { type RefObject, useLayoutEffect, useRef } from 'react';
import type { View } from 'react-native';
import { useDesktopProjectFilesController } from '@/desktop/files/DesktopProjectFilesController';
import { useModelState } from '@/ui/useModel';
import { resolveDesktopChatLayout } from './chatLayout';

/**
 * Two panels can be open beside a conversation: the context, with the chat's own files, and a file of a
 * project. If both together leave too little space for the conversation, the panel that was opened first is
 * closed. This is checked when a panel opens, and when `width` changes.
 */
export function useKeepConversationVisible(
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
    // A layout effect can measure a panel that has just opened, and close the panel before it is drawn.
    const { clientWidth } = workspace.current as unknown as HTMLElement;
    const layout = resolveDesktopChatLayout({ width: clientWidth, contextOpen });
    if (layout.showConversation) return;
    if (isProjectFileNewer.current) closeContext();
    else projectFiles.dropPreview();
  }, [contextOpen, projectFile, width, workspace, closeContext, projectFiles]);
}
