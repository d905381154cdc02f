import { answer } from '@/desktop/host/answer';
import type { Operations } from '@/desktop/host/operations/operation';
import type { DesktopBridgeResult } from '@/platform/desktopHost/bridge';
import { DesktopHostError } from '@/platform/desktopHost/call';

export const run = (
  operations: Operations,
  name: string,
  args: readonly unknown[],
): Promise<DesktopBridgeResult> =>
  answer(() => {
    const operation = Object.hasOwn(operations, name) ? operations[name] : undefined;
    if (operation) return operation(...args);
    throw new DesktopHostError('UNKNOWN_OPERATION', `The host has no operation "${name}".`);
  });
