/**
 * Adds the next page to the entries of a folder that is listed page by page. If the folder has changed
 * between two pages, both may contain the same entry. It is added only once.
 */
export function entriesOfPages<Entry extends { name: string }>(
  before: readonly Entry[],
  more: readonly Entry[],
): Entry[] {
  const known = new Set(before.map(({ name }) => name));
  return [...before, ...more.filter(({ name }) => !known.has(name))];
}
