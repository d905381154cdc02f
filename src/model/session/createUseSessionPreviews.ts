/**
 * Returns a hook for lists of sessions. The hook has nothing to load, because the previews are already in the
 * sessions store.
 */
export function createUseSessionPreviews(): () => void {
  return () => {};
}
