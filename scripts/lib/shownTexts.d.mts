/** Finds out which texts some code can use. */
export function findNamedKeys(sources: readonly string[]): (key: string) => boolean;
