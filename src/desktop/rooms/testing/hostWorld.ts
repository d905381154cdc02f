/*
 * Simulates a desktop window for tests by placing a bridge in the global scope that calls the
 * operations of `roomWorld` directly. Both kinds of request go through `run`, which turns a return
 * value or an error into a bridge result.
 */
import { onTestFinished, vi } from 'vitest';
import type {
  DesktopAccountRequest,
  DesktopBridgeResult,
  DesktopSyncCommand,
} from '@/platform/desktopHost/bridge';
import { ROOM, roomWorld } from '@/rooms/agents/testing/roomWorld';

type Operations = Record<string, (...args: unknown[]) => unknown>;

/** A desktop window. Its host is the client of `roomWorld`. */
export async function hostWorld(options?: Parameters<typeof roomWorld>[0]) {
  const world = await roomWorld(options);
  const { syncCommands, accountOperations } = world.phone.app.desktopHost;

  async function run(
    operations: Operations,
    name: string,
    args: unknown[],
  ): Promise<DesktopBridgeResult> {
    try {
      // An unknown name calls nothing and still gives a successful result, with an undefined
      // value.
      return { ok: true, value: await operations[name]?.(...args) };
    } catch (error) {
      // An error without a code of its own is reported as 'FAILED'.
      const { code = 'FAILED', message } = error as Error & { code?: string };
      return { ok: false, error: { code, message, retryable: false } };
    }
  }

  const command = vi.fn(({ operation, args }: DesktopSyncCommand) =>
    run(syncCommands, operation, args),
  );
  // Account operations take a single input, so it is wrapped to fit the argument list of `run`.
  const execute = ({ operation, input }: DesktopAccountRequest) =>
    run(accountOperations, operation, [input]);
  vi.stubGlobal('vantorelDesktop', {
    sync: { command, getState() {}, subscribe() {} },
    account: { execute },
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  return {
    ...world,
    command,
    /** The arguments of the window's commands with this name. */
    commanded: (name: string) =>
      command.mock.calls.flatMap(([{ operation, args }]) => (operation === name ? args : [])),
  };
}

export { ROOM };
