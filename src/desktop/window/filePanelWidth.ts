import { useWidthPreview } from './resize/useWidthPreview';
import { desktopShellWindowState, useDesktopWindowState } from './windowState/windowState';

const between = (least: number, value: number, most: number): number =>
  Math.max(least, Math.min(value, most));

/** Before the first layout, the width is unknown and counts as 1200 pixels. */
const knownWidth = (available: number): number =>
  Number.isFinite(available) && available > 0 ? available : 1200;

/** The limits for the width of a chat's file panel. `available` includes the conversation's width. */
export function getFilePanelWidthBounds(available: number): { min: number; max: number } {
  const width = knownWidth(available);
  const min = between(240, Math.floor(width * 0.22), 280);
  const forConversation = between(320, Math.floor(width * 0.35), 420);
  const max = Math.max(min, Math.floor(Math.min(width - forConversation, width * 0.72)));
  return { min, max };
}

/** The allowed width that is nearest to the wanted one. By default the panel takes two fifths. */
export function clampFilePanelWidth(wanted: number | null, available: number): number {
  const { min, max } = getFilePanelWidthBounds(available);
  const width =
    wanted && wanted > 0 && Number.isFinite(wanted) ? wanted : knownWidth(available) * 0.4;
  return Math.round(between(min, width, max));
}

/** The width of a chat's file panel, as props of `DesktopResizeHandle`. */
export function useDesktopFilePanelWidth(accountId: string, available: number) {
  const chosen = useDesktopWindowState(accountId, ({ panels }) => panels.fileWidth);
  const [preview, onPreview] = useWidthPreview(`${accountId} ${available}`);
  const { min, max } = getFilePanelWidthBounds(available);
  return {
    width: clampFilePanelWidth(preview ?? chosen, available),
    minimum: min,
    maximum: max,
    grows: 'left' as const,
    onPreview,
    onCommit: (width: number) => desktopShellWindowState.setFilePanelWidth(accountId, width),
  };
}
