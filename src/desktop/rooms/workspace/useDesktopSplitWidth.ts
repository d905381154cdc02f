import { useWidthPreview } from '@/desktop/window/resize/useWidthPreview';
import {
  type DesktopSplitPanel,
  desktopShellWindowState,
  useDesktopWindowState,
} from '@/desktop/window/windowState/windowState';
import { getDesktopSplitWidth } from './splitLayout';

/** The width of the left of two panes, as props of `DesktopSplitResizeHandle`. */
export function useDesktopSplitWidth(
  accountId: string,
  panel: DesktopSplitPanel,
  available: number,
) {
  const stored = useDesktopWindowState(accountId, ({ panels }) => panels[panel]);
  const [preview, onPreview] = useWidthPreview(`${accountId} ${panel} ${available}`);
  return {
    ...getDesktopSplitWidth(panel, available, preview ?? stored),
    onPreview,
    /** Null restores the automatic width. */
    onCommit: (width: number | null) =>
      desktopShellWindowState.setSplitWidth(accountId, panel, width),
  };
}
