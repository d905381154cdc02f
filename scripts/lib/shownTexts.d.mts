/** Tells which texts some code can ask for. */
export function findNamedKeys(sources: readonly string[]): (key: string) => boolean;
