/**
 * Creates the hook with which a list of sessions loads its previews. The hook does nothing, because the
 * sessions store already contains them.
 */
export function createUseSessionPreviews(): () => void {
  return () => {};
}
