const between = (least: number, value: number, most: number): number =>
  Math.max(least, Math.min(value, most));

/** Before it is laid out, a workspace counts as a usual one. */
const usable = (available: number): number =>
  Number.isFinite(available) && available > 0 ? available : 1200;

/** How narrow and wide a chat's files may become beside the conversation, in the width of both. */
export function getFilePanelWidthBounds(available: number): { min: number; max: number } {
  const width = usable(available);
  const min = between(240, Math.floor(width * 0.22), 280);
  const forConversation = between(320, Math.floor(width * 0.35), 420);
  const max = Math.max(min, Math.floor(Math.min(width - forConversation, width * 0.72)));
  return { min, max };
}

/** The nearest possible width; without a wanted one the files take two fifths. */
export function clampFilePanelWidth(wanted: number | null, available: number): number {
  const { min, max } = getFilePanelWidthBounds(available);
  const width = wanted && wanted > 0 && Number.isFinite(wanted) ? wanted : usable(available) * 0.4;
  return Math.round(between(min, width, max));
}
