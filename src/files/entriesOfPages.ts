/** A folder's entries come in pages. If the folder changes meanwhile, two pages may have the same entry. */
export function entriesOfPages<Entry extends { name: string }>(
  before: readonly Entry[],
  more: readonly Entry[],
): Entry[] {
  const known = new Set(before.map(({ name }) => name));
  return [...before, ...more.filter(({ name }) => !known.has(name))];
}
