export function findNamedKeys(sources: readonly string[]): (key: string) => boolean;
