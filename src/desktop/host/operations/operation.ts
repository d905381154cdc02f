/** What the host does for one name; the arguments come from a window and may be anything. */
// biome-ignore lint/suspicious/noExplicitAny: each row states what its operation's callers send
export type Operation = (...args: any[]) => unknown;

export type Operations = Record<string, Operation>;
