/** A folder comes page by page. One that has changed between two pages may tell an entry twice. */
export function entriesOfPages<Entry extends { name: string }>(
  before: readonly Entry[],
  more: readonly Entry[],
): Entry[] {
  const known = new Set(before.map(({ name }) => name));
  return [...before, ...more.filter(({ name }) => !known.has(name))];
}
