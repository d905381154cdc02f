/** A browser's back button goes through the history, which the router follows by itself. */
export function onHardwareBack(_handler: () => boolean): () => void {
  return () => {};
}
