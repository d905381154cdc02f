/**
 * The binding with which a session list asks for its previews. The sessions store already holds
 * them, so there is nothing to load.
 */
export function createUseSessionPreviews(): () => void {
  return () => {};
}
