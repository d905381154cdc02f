/*
 * Joins the stored width, the preview and the limits into the props of a resize handle, and passes
 * a committed width on to the window state.
 */
import {
  clampFilePanelWidth,
  getFilePanelWidthBounds,
} from '@/desktop/window/filePanel/filePanelWidth';
import { useWidthPreview } from '@/desktop/window/resize/useWidthPreview';
import {
  desktopShellWindowState,
  useDesktopWindowState,
} from '@/desktop/window/windowState/windowState';

/** The width of a chat's files beside the conversation, as `DesktopResizeHandle` takes it. */
export function useDesktopFilePanelWidth(accountId: string, available: number) {
  const chosen = useDesktopWindowState(accountId, ({ panels }) => panels.fileWidth);
  const [preview, onPreview] = useWidthPreview(`${accountId} ${available}`);
  const { min, max } = getFilePanelWidthBounds(available);
  // The preview goes before the stored width. Either is clamped again on each render, so less
  // space narrows the shown width without a commit.
  return {
    width: clampFilePanelWidth(preview ?? chosen, available),
    minimum: min,
    maximum: max,
    grows: 'left' as const,
    onPreview,
    onCommit: (width: number) => desktopShellWindowState.setFilePanelWidth(accountId, width),
  };
}
