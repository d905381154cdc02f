/** Answers the requests for one operation. The arguments come from a window and may have any value. */
// biome-ignore lint/suspicious/noExplicitAny: each operation declares the arguments that its callers send
export type Operation = (...args: any[]) => unknown;

export type Operations = Record<string, Operation>;
