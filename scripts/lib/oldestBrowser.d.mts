export function findTooNew(source: string): string | undefined;
