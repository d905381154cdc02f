/** Parses the JSON in a column. Null if the column is empty or its text is no JSON. */
export function fromJson(text: unknown): unknown {
  try {
    return typeof text === 'string' ? JSON.parse(text) : null;
  } catch {
    return null;
  }
}
