import { engineRuntime } from '@/sync/account/engineRuntime';

export type { MachineRequestOptions } from '@/sync/account/engineRuntime';

/** Whatever screens ask of the account's sessions, projects and machines. */
export type AccountRuntime = typeof engineRuntime;

let server: AccountRuntime = engineRuntime;

/**
 * Has another process serve the account, where one keeps it for this window. To be called before
 * any screen is mounted; whoever serves such a window calls `engineRuntime` itself.
 */
export function serveAccountBy(runtime: AccountRuntime): void {
  server = runtime;
}

const forward = (name: string) => [
  name,
  (...args: unknown[]) =>
    (server as unknown as Record<string, (...args: unknown[]) => unknown>)[name]?.(...args),
];

/** How screens act on the account. They never learn who serves it. */
export const accountRuntime = Object.fromEntries(
  Object.keys(engineRuntime).map(forward),
) as AccountRuntime;
