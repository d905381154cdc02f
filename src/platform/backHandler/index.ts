/** Does nothing, because the router itself handles a browser's back button. */
export function onHardwareBack(_handler: () => boolean): () => void {
  return () => {};
}
