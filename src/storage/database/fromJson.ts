/** A column's JSON, for a reader to judge; null for none, and for a text that is no JSON. */
export function fromJson(text: unknown): unknown {
  try {
    return typeof text === 'string' ? JSON.parse(text) : null;
  } catch {
    return null;
  }
}
